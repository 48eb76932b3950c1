import { createHairlineFigure, type Mount } from "./figure";
import {
  Cam,
  type Camera,
  circ,
  clamp,
  facing,
  fit,
  lerp,
  open,
  type Point,
  poly,
  type Prism,
  prism,
  proj,
  type Projector,
  rad,
  type Ring,
  rings,
  run,
  type Sample,
  seg,
  type World,
} from "./engine/iso";
import { spring, stepS } from "./engine/motion";
import { disposer, mk, pointer, put, register, solid } from "./engine/stage";

/** Half the width and half the depth of a pane, and its thickness. */
const W = 50;
const D = 43;
const THICKNESS = 1.5;
const RANGE = [8, 16, 24] as const;

/** Where the panes lie at rest, the bottom one first; the last one curls up at its far edge. */
const PANES: World[] = [
  [4, 3, 0],
  [3, 2, 3.5],
  [2, 1, 7.5],
  [1, 0, 13],
  [0, 0, 21],
  [-2, 1, 33],
  [-5, 2, 49],
];
const TOP = PANES.length - 1;

/** Adds samples until neighbours lie at most 3 units apart, so that a curled pane stays smooth. */
function resample(ring: Ring): Sample[] {
  return ring.flatMap((a, i) => {
    const b = ring[(i + 1) % ring.length] ?? a;
    const n = Math.max(1, Math.ceil(Math.hypot(b.u - a.u, b.v - a.v) / 3));
    return Array.from({ length: n }, (_, step) => {
      const t = step / n;
      return { u: lerp(a.u, b.u, t), v: lerp(a.v, b.v, t), nu: lerp(a.nu, b.nu, t), nv: lerp(a.nv, b.nv, t) };
    });
  });
}

const [OUTLINE, CREASE] = rings(-W, -D, W, D, 6, 1.1).map(resample) as [Sample[], Sample[]];
const DOT = circ(1, 12);

/** Where a point of a pane stands when the stack is spread by an amount. */
function pose(pane: number, u: number, v: number, h: number, amount: number): World {
  const [x, y, z] = PANES[pane] ?? [0, 0, 0];
  const lift = 0.7 * (pane / TOP) ** 2 * amount;
  if (pane !== TOP) return [x + u, y + v, z + lift + h];
  const length = Math.max(0, D - v - 24);
  const radius = 62 / rad(62 + 1.15 * amount);
  const angle = length / radius;
  return [x + u, y + v + length - radius * Math.sin(angle), z + lift + radius * (1 - Math.cos(angle)) + h];
}

function frame(camera: Camera): void {
  const extremes = PANES.flatMap((_, pane) =>
    [0, THICKNESS].flatMap((h) =>
      [0, RANGE[2]].flatMap((amount) => OUTLINE.map(({ u, v }) => pose(pane, u, v, h, amount))),
    ),
  );
  fit(camera, extremes, 200, 166);
}

function isInside(outline: readonly Point[], [x, y]: Point): boolean {
  const crossed = outline.filter((a, i) => {
    const b = outline[(i + 1) % outline.length] ?? a;
    return a[1] > y !== b[1] > y && x < a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1]);
  });
  return crossed.length % 2 === 1;
}

function drawPane(g: Element, pane: number, place: (amount: number) => Projector, front: (s: Sample) => boolean) {
  const isTop = pane === TOP;
  const underside = isTop ? mk("path", { class: "lo" }, g) : undefined;
  const shape = solid(g);
  const header = mk("path", { class: "nf lo" }, g);
  const dots = [-39, -33, -27].map((u) => ({ u, path: mk("path", { class: "dot m" }, g) }));
  const accent = isTop ? mk("path", { class: "nf hi" }, g) : undefined;
  let drawn: number | undefined;

  return (amount: number) => {
    if (amount === drawn) return;
    drawn = amount;
    const project = place(amount);
    const at = (ring: Ring, h = THICKNESS) => ring.map(({ u, v }) => project(u, v, h));
    const curled = (): Prism => ({ sil: poly(at(OUTLINE)), crease: open(at(run(CREASE, front))) });
    put(shape, isTop ? curled() : prism(project, front, OUTLINE, CREASE, 0, THICKNESS));
    underside?.setAttribute("d", poly(at(OUTLINE, 0)));
    accent?.setAttribute("d", open(at(run(OUTLINE, ({ nv }) => nv < -0.01))));
    header.setAttribute("d", seg(project(-D, -25, THICKNESS), project(D, -25, THICKNESS)));
    for (const { u, path } of dots) {
      path.setAttribute("d", poly(DOT.map((sample) => project(u + sample.u, -34 + sample.v, THICKNESS))));
    }
  };
}

export const mountViewLayers: Mount = ({ stage, svg, read }, initialReach) => {
  const undo = disposer();
  const camera = Cam(45, 0.5, 1.72);
  frame(camera);
  const project = proj(camera);
  const placeOn =
    (pane: number) =>
    (amount: number): Projector =>
    (u, v, h) =>
      project(...pose(pane, u, v, h, amount));

  const g = mk("g", {}, svg);
  const front = facing(camera);
  const panes = PANES.map((_, pane) => drawPane(mk("g", {}, g), pane, placeOn(pane), front));
  const outlines = PANES.map((_, pane) => {
    const place = placeOn(pane)(0);
    return OUTLINE.map(({ u, v }) => place(u, v, THICKNESS));
  });
  const top = Math.min(...(outlines.at(-1) ?? []).map(([, y]) => y));
  const bottom = Math.max(...(outlines[0] ?? []).map(([, y]) => y));

  const spread = spring(0);
  let reach = initialReach;
  let position: number | undefined;
  const loop = register(stage, (dt) => {
    const isMoving = stepS(spread, dt);
    panes.forEach((draw, pane) => draw(pane === 0 ? 0 : spread.x));
    return isMoving;
  });
  undo.add(loop.unregister);

  const retarget = () => {
    spread.t = position === undefined ? 0 : reach * position;
    read.textContent = position === undefined ? "rest" : `peel ${Math.round(position * 100)}%`;
    loop.wake();
  };
  const hold = (next: number | undefined) => {
    position = next;
    retarget();
  };
  const move = (point: Point) => {
    const isOver = outlines.some((outline) => isInside(outline, point));
    hold(isOver ? clamp((bottom - point[1]) / (bottom - top), 0, 1) : undefined);
  };
  undo.add(pointer(stage, { move, leave: () => hold(undefined) }));
  undo.add(() => svg.replaceChildren());
  read.textContent = "rest";

  return {
    set: (value) => {
      reach = clamp(value, RANGE[0], RANGE[2]);
      retarget();
    },
    destroy: undo.dispose,
  };
};

export const ViewLayers = createHairlineFigure({
  name: "ViewLayers",
  id: "view-layers",
  label: "Empty workspace views",
  mount: mountViewLayers,
  range: RANGE,
});
