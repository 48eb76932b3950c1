/** Side of the square on which all places are given; the glyph is drawn scaled from it. */
export const STAGE = 28;

/** What each choreography stands for, as shown or announced while it runs. */
export const ORB_TASKS = {
  S1: "Thinking",
  S2: "Processing",
  S3: "Working",
  S4: "Searching",
  S5: "Finalizing",
  C1: "Loading",
  C2: "Listening",
  C3: "Streaming",
  C4: "Analyzing",
  C5: "Compiling",
  G1: "Processing",
  G2: "Sequencing",
  G3: "Uploading",
  G4: "Syncing",
  G5: "Idling",
  M1: "Shaping",
  M2: "Expanding",
  M3: "Unfolding",
  M4: "Transforming",
  M5: "Dispersing",
  B1: "Thinking",
  B2: "Searching",
  B3: "Generating",
  B4: "Solving",
  B5: "Routing",
} as const;

export type OrbVariant = keyof typeof ORB_TASKS;

export type OrbFamily = "lattice" | "ring" | "globe" | "morph" | "lens";

/** One moving point: its style values, and the marks the style sheet selects on. */
export type OrbDot = { style: Record<string, string>; mid?: boolean; still?: boolean; name?: string };

type Point = readonly [x: number, y: number];
type Point3 = readonly [x: number, y: number, z: number];

const TURN = 2 * Math.PI;

const N = 3;
const PITCH = 6;
const MID = 1;
const RING: readonly Point[] = [
  [0, 0],
  [1, 0],
  [2, 0],
  [2, 1],
  [2, 2],
  [1, 2],
  [0, 2],
  [0, 1],
];

const RING_N = 8;
const RING_R = 8;

const GLOBE_R = 8.5;
const GLOBE_TILT = (14 / 180) * Math.PI;
const GLOBE_STEPS = 8;
const GLOBE_RINGS = [52, 26, 0, -26, -52].map((degrees) => (degrees / 180) * Math.PI);
const RING_ARC = 3;
const RING_HALF = Math.PI;
const RING_TURNS = { G3: [0, 1, 2, 3, 4, 0, 1, 2, 3, 4], G4: [2, 1, 3, 0, 4, 2, 1, 3, 0, 4] };
const G5_SLOW = 0.4;
const G5_BURST = (TURN - 4 * G5_SLOW) / 4;
const G5_SCALES = [1, 0.9, 0.9, 0.8, 0.8, 0.9, 0.9, 1];

const MORPH_N = 8;
const MORPH_R = 7;

/** Family of a variant, by its letter. */
export function getOrbFamily(variant: OrbVariant): OrbFamily {
  const families = { S: "lattice", C: "ring", G: "globe", M: "morph", B: "lens" } as const;
  return families[variant[0] as keyof typeof families];
}

/** Fixed decimals without a minus sign in front of zero. */
function fixed(value: number, digits: number): string {
  const text = value.toFixed(digits);
  return Number(text) === 0 ? (0).toFixed(digits) : text;
}

/** Angle of dot `i` of `count`, clockwise from the top. */
function clockAngle(i: number, count: number): number {
  return (i / count) * TURN - Math.PI / 2;
}

function latticeDelay(variant: OrbVariant, x: number, y: number): number {
  const ringIndex = RING.findIndex(([column, row]) => column === x && row === y);
  switch (variant) {
    case "S1":
      return 700 * Math.hypot(x - MID, y - MID) - (x === MID && y === MID ? 180 : 0);
    case "S2":
      return ((x + y) / 4) * 1500;
    case "S4":
      return (x / 2) * 1100;
    case "S3":
      return ringIndex < 0 ? 0 : -(((8 - ringIndex) % 8) / 8) * 1700;
    default:
      return ringIndex < 0 ? 0 : -(((3 * ringIndex) % 8) / 8) * 1700;
  }
}

function latticeDots(variant: OrbVariant): OrbDot[] {
  return Array.from({ length: N * N }, (_, index) => {
    const x = index % N;
    const y = Math.floor(index / N);
    const mid = x === MID && y === MID;
    return {
      style: {
        left: `${x * PITCH}px`,
        top: `${y * PITCH}px`,
        animationDelay: `${latticeDelay(variant, x, y) || 0}ms`,
      },
      mid,
      still: mid && (variant === "S3" || variant === "S5"),
    };
  });
}

function ringDelay(variant: OrbVariant, i: number): number {
  const behindHead = (RING_N - 1 - i) / RING_N;
  switch (variant) {
    case "C1":
      return -behindHead * 1600;
    case "C2":
      return -behindHead * 2000;
    case "C3":
      return -behindHead * 1800;
    case "C4":
      return i % 2 === 0 ? 0 : -800;
    default:
      return -(((3 * i) % 8) / 8) * 2200;
  }
}

function ringDots(variant: OrbVariant): OrbDot[] {
  return Array.from({ length: RING_N }, (_, i) => {
    const angle = clockAngle(i, RING_N);
    return {
      style: {
        "--orb-rx": `${fixed(RING_R * Math.cos(angle), 4)}px`,
        "--orb-ry": `${fixed(RING_R * Math.sin(angle), 4)}px`,
        animationDelay: `${ringDelay(variant, i) || 0}ms`,
      },
    };
  });
}

function turnAboutAxis([x, y, z]: Point3, angle: number): Point3 {
  return [x * Math.cos(angle) - z * Math.sin(angle), y, x * Math.sin(angle) + z * Math.cos(angle)];
}

/** Pose values of a model point: place on the stage, and depth as opacity. */
function projectPose(point: Point3, spin: number, pose: number): Record<string, string> {
  const [x, y1, z1] = turnAboutAxis(point, spin);
  const y = y1 * Math.cos(GLOBE_TILT) - z1 * Math.sin(GLOBE_TILT);
  const z = y1 * Math.sin(GLOBE_TILT) + z1 * Math.cos(GLOBE_TILT);
  const nearness = Math.min(1, Math.max(0, (z / GLOBE_R + 0.15) / 1.15));
  return {
    [`--g${pose}x`]: `${fixed(x, 2)}px`,
    [`--g${pose}y`]: `${fixed(-y, 2)}px`,
    [`--g${pose}o`]: fixed(0.12 + 0.88 * nearness ** 2, 3),
  };
}

/** A sphere puzzle: one ring at a time turns half a revolution, in three steps. */
function ringTurnPositions(start: Point3, ring: number, turns: readonly number[]): Point3[] {
  const positions = [start];
  let current = start;
  for (const moved of turns) {
    const moveStart = current;
    const angle = moved % 2 === 0 ? -RING_HALF : RING_HALF;
    for (let step = 1; step <= RING_ARC; step++) {
      if (moved === ring) current = turnAboutAxis(moveStart, (angle * step) / RING_ARC);
      positions.push(current);
    }
  }
  return positions;
}

function breathingPoses(): { scale: number; spin: number }[] {
  const poses = [{ scale: 1, spin: 0 }];
  let spin = 0;
  for (const [step, scale] of G5_SCALES.entries()) {
    spin += step % 2 === 0 ? G5_SLOW : G5_BURST;
    poses.push({ scale, spin });
  }
  return poses;
}

function globeStyle(variant: OrbVariant, point: Point3, ring: number): Record<string, string> {
  if (variant === "G3" || variant === "G4") {
    const positions = ringTurnPositions(point, ring, RING_TURNS[variant]);
    return Object.assign({}, ...positions.map((position, pose) => projectPose(position, 0, pose)));
  }
  if (variant === "G5") {
    const scaled = (scale: number): Point3 => [point[0] * scale, point[1] * scale, point[2] * scale];
    return Object.assign(
      {},
      ...breathingPoses().map(({ scale, spin }, pose) => projectPose(scaled(scale), spin, pose)),
    );
  }
  const direction = variant === "G2" && ring % 2 === 1 ? -1 : 1;
  const spins = Array.from({ length: GLOBE_STEPS }, (_, pose) => (direction * pose * TURN) / GLOBE_STEPS);
  return Object.assign({}, ...spins.map((spin, pose) => projectPose(point, spin, pose)));
}

function globeDots(variant: OrbVariant): OrbDot[] {
  return GLOBE_RINGS.flatMap((latitude, ring) =>
    Array.from({ length: 8 }, (_, j) => {
      const radius = GLOBE_R * Math.cos(latitude);
      const longitude = (j / 8) * TURN;
      const point: Point3 = [radius * Math.cos(longitude), GLOBE_R * Math.sin(latitude), radius * Math.sin(longitude)];
      return { style: globeStyle(variant, point, ring) };
    }),
  );
}

/** Point at `t` sides along a closed four-sided outline. */
function walk(corners: readonly [Point, Point, Point, Point], t: number): Point {
  const side = Math.floor(t) % 4;
  const from = corners[side] ?? corners[0];
  const to = corners[(side + 1) % 4] ?? corners[0];
  const along = t - Math.floor(t);
  return [from[0] + (to[0] - from[0]) * along, from[1] + (to[1] - from[1]) * along];
}

const HALF_SIDE = 0.85 * MORPH_R;

const OUTLINES = {
  circle: (i: number, turned = 0): Point => {
    const angle = clockAngle(i, MORPH_N) + turned;
    return [MORPH_R * Math.cos(angle), MORPH_R * Math.sin(angle)];
  },
  centre: (i: number): Point => {
    const angle = clockAngle(i, MORPH_N);
    return [1.5 * Math.cos(angle), 1.5 * Math.sin(angle)];
  },
  mirrored: (i: number): Point => {
    const angle = clockAngle(i, MORPH_N);
    return [-MORPH_R * Math.cos(angle), MORPH_R * Math.sin(angle)];
  },
  square: (i: number): Point =>
    walk(
      [
        [-HALF_SIDE, -HALF_SIDE],
        [HALF_SIDE, -HALF_SIDE],
        [HALF_SIDE, HALF_SIDE],
        [-HALF_SIDE, HALF_SIDE],
      ],
      ((i / MORPH_N) * 4 + 0.5) % 4,
    ),
  diamond: (i: number): Point =>
    walk(
      [
        [0, -MORPH_R],
        [MORPH_R, 0],
        [0, MORPH_R],
        [-MORPH_R, 0],
      ],
      (i / MORPH_N) * 4,
    ),
};

function morphOutlines(variant: OrbVariant, i: number): Point[] {
  const { circle, centre, mirrored, square, diamond } = OUTLINES;
  switch (variant) {
    case "M1":
      return [circle(i), square(i), diamond(i), square(i)];
    case "M2":
      return [centre(i), circle(i), centre(i), circle(i)];
    case "M3":
      return [0, 1, 2, 3].map((quarter) => circle(i, (quarter * Math.PI) / 2));
    case "M4":
      return [circle(i), diamond(i), circle(i), diamond(i)];
    default:
      return [circle(i), mirrored(i), circle(i), mirrored(i)];
  }
}

function morphDots(variant: OrbVariant): OrbDot[] {
  return Array.from({ length: MORPH_N }, (_, i) => {
    const style: Record<string, string> = {};
    for (const [index, [x, y]] of morphOutlines(variant, i).entries()) {
      // Read by `transform: translate()`, which wants the comma.
      style[`--m-${index + 1}`] = `${fixed(x, 1)}px, ${fixed(y, 1)}px`;
    }
    if (variant === "M5") {
      style["--m-depth"] = fixed(Math.abs(Math.cos(clockAngle(i, MORPH_N))), 2);
      style.animationDelay = `${-10 * i || 0}ms`;
    }
    return { style };
  });
}

function lensDots(variant: OrbVariant): OrbDot[] {
  const names = variant === "B1" ? ["a", "b", "c", "d"] : variant === "B4" ? ["a", "b"] : ["a", "b", "c"];
  return names.map((name) => ({ style: {}, name }));
}

const DOTS: Record<OrbFamily, (variant: OrbVariant) => OrbDot[]> = {
  lattice: latticeDots,
  ring: ringDots,
  globe: globeDots,
  morph: morphDots,
  lens: lensDots,
};

/** The points of a choreography, each with the values its animation moves between. */
export function getOrbDots(variant: OrbVariant): OrbDot[] {
  return DOTS[getOrbFamily(variant)](variant);
}
