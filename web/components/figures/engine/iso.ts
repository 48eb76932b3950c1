/** A place on the screen, in view-box units; y grows downwards. */
export type Point = readonly [x: number, y: number];
/** A place in the world; z grows upwards. */
export type World = readonly [x: number, y: number, z: number];
/** A point of an outline in a plane, with the unit normal that leads out of it. */
export type Sample = { readonly u: number; readonly v: number; readonly nu: number; readonly nv: number };
export type Ring = readonly Sample[];
export type Projector = (x: number, y: number, z: number) => Point;

/** Looks down on the world at an angle, without perspective. */
export type Camera = {
  /** Turn of the world about its vertical axis, in radians. */
  az: number;
  /** How much of its depth a flat thing keeps: the sine of the camera's elevation. */
  k: number;
  /** View-box units for one world unit. */
  S: number;
  ox: number;
  oy: number;
};

export const clamp = (v: number, a: number, b: number): number => Math.max(a, Math.min(b, v));
export const lerp = (a: number, b: number, t: number): number => a + (b - a) * t;
export const rad = (degrees: number): number => (degrees * Math.PI) / 180;

export const Cam = (azimuth: number, k: number, S: number): Camera => ({ az: rad(azimuth), k, S, ox: 0, oy: 0 });

export function proj(camera: Camera): Projector {
  const c = Math.cos(camera.az);
  const s = Math.sin(camera.az);
  const f = Math.sqrt(1 - camera.k * camera.k);
  return (x, y, z) => [
    camera.ox + camera.S * (x * c - y * s),
    camera.oy + camera.S * ((x * s + y * c) * camera.k - z * f),
  ];
}

/** Moves the camera until the points' bounding box is centred on a place of the screen. */
export function fit(camera: Camera, points: readonly World[], cx: number, cy: number): void {
  camera.ox = 0;
  camera.oy = 0;
  const project = proj(camera);
  let [left, top, right, bottom] = [1e9, 1e9, -1e9, -1e9];
  for (const point of points) {
    const [x, y] = project(...point);
    [left, right] = [Math.min(left, x), Math.max(right, x)];
    [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
  }
  camera.ox = cx - (left + right) / 2;
  camera.oy = cy - (top + bottom) / 2;
}

/** Outline of a rounded rectangle, with `n` segments to a corner. */
export function rrect(u0: number, v0: number, u1: number, v1: number, r: number, n = 4): Sample[] {
  const radius = Math.max(0, Math.min(r, (u1 - u0) / 2, (v1 - v0) / 2));
  const corners = [
    [u1 - radius, v1 - radius],
    [u0 + radius, v1 - radius],
    [u0 + radius, v0 + radius],
    [u1 - radius, v0 + radius],
  ] as const;
  return corners.flatMap(([u, v], corner) =>
    Array.from({ length: n + 1 }, (_, step) => {
      const angle = rad(90 * corner + (90 * step) / n);
      const [nu, nv] = [Math.cos(angle), Math.sin(angle)];
      return { u: u + radius * nu, v: v + radius * nv, nu, nv };
    }),
  );
}

export function circ(R: number, n = 96): Sample[] {
  return Array.from({ length: n }, (_, step) => {
    const angle = (2 * Math.PI * step) / n;
    const [nu, nv] = [Math.cos(angle), Math.sin(angle)];
    return { u: R * nu, v: R * nv, nu, nv };
  });
}

/** A rounded rectangle, and a smaller one inside it for the chamfer. */
export function rings(x0: number, y0: number, x1: number, y1: number, r: number, b: number): [Sample[], Sample[]] {
  return [rrect(x0, y0, x1, y1, r), rrect(x0 + b, y0 + b, x1 - b, y1 - b, Math.max(0.3, r - b))];
}

export const ringAt = (project: Projector, ring: Ring, z: number): Point[] => ring.map(({ u, v }) => project(u, v, z));

/** Tells whether a sample's side faces the viewer; a side seen exactly edge-on does. */
export function facing(camera: Camera): (sample: Sample) => boolean {
  const [s, c] = [Math.sin(camera.az), Math.cos(camera.az)];
  return ({ nu, nv }) => nu * s + nv * c >= -0.000_001;
}

/** The one stretch of neighbouring samples that pass, in the ring's order. */
export function run(ring: Ring, keep: (sample: Sample) => boolean): Sample[] {
  const first = ring.findIndex((sample, i) => keep(sample) && !keep(ring.at(i - 1) ?? sample));
  if (first === -1) return ring[0] && keep(ring[0]) ? [...ring] : [];
  const turned = [...ring.slice(first), ...ring.slice(0, first)];
  const end = turned.findIndex((sample) => !keep(sample));
  return turned.slice(0, end === -1 ? undefined : end);
}

/** Twice the area of a triangle, positive when its corners run clockwise on the screen. */
const turn = (a: Point, b: Point, p: Point) => (b[0] - a[0]) * (p[1] - a[1]) - (b[1] - a[1]) * (p[0] - a[0]);

function chain(points: readonly Point[]): Point[] {
  const kept: Point[] = [];
  for (const point of points) {
    for (;;) {
      const [a, b] = [kept.at(-2), kept.at(-1)];
      if (!a || !b || turn(a, b, point) > 0) break;
      kept.pop();
    }
    kept.push(point);
  }
  return kept.slice(0, -1);
}

/** Convex hull, without points that lie on a straight side. */
export function hull(points: readonly Point[]): Point[] {
  const sorted = points.toSorted((a, b) => a[0] - b[0] || a[1] - b[1]);
  return [...chain(sorted), ...chain(sorted.toReversed())];
}

/** The two lines that show a solid: its silhouette, and the chamfer along the near edge of its top. */
export type Prism = { sil: string; crease: string };

export function prism(
  project: Projector,
  front: (sample: Sample) => boolean,
  ring: Ring,
  inner: Ring | undefined,
  z0: number,
  z1: number,
): Prism {
  return {
    sil: poly(hull([...ringAt(project, ring, z1), ...ringAt(project, ring, z0)])),
    crease: inner ? open(ringAt(project, run(inner, front), z1)) : "",
  };
}

/** Rounds every corner of a polygon, each with its own radius. */
export function fillet(points: readonly Point[], radii: readonly number[], n = 4): Point[] {
  return points.flatMap((p, i) => {
    const a = points.at(i - 1) ?? p;
    const b = points[(i + 1) % points.length] ?? p;
    const la = Math.hypot(a[0] - p[0], a[1] - p[1]);
    const lb = Math.hypot(b[0] - p[0], b[1] - p[1]);
    const t = Math.min(radii[i] ?? 0, la / 2, lb / 2);
    const along = (to: Point, length: number): Point => [
      p[0] + ((to[0] - p[0]) * t) / length,
      p[1] + ((to[1] - p[1]) * t) / length,
    ];
    const [from, to] = [along(a, la), along(b, lb)];
    return Array.from({ length: n + 1 }, (_, step): Point => {
      const s = step / n;
      const curve = (axis: 0 | 1) => (1 - s) ** 2 * from[axis] + 2 * (1 - s) * s * p[axis] + s ** 2 * to[axis];
      return [curve(0), curve(1)];
    });
  });
}

export const r2 = (n: number): number => Math.round(n * 100) / 100;
const text = ([x, y]: Point) => `${r2(x)} ${r2(y)}`;
export const poly = (points: readonly Point[]): string => `M${points.map(text).join("L")}Z`;
export const seg = (a: Point, b: Point): string => `M${text(a)}L${text(b)}`;
export const open = (points: readonly Point[]): string => (points.length < 2 ? "" : `M${points.map(text).join("L")}`);
