/*
 * Draws a desk phone whose handset lifts when pointed at, and whose message lights up when the
 * pointer is on the display. A pointer move is tested against the two regions; a change of target
 * sets the caption and the highlight, sends two tweens to new values and wakes the shared frame
 * loop. Each frame then redraws handset, cord and keys from those tweens, until both are done.
 * Drawing and hit test share one projector, so the regions match what is seen.
 */
import { createHairlineFigure, type Mount } from "./figure";
import {
  Cam,
  clamp,
  facing,
  fillet,
  fit,
  hull,
  open,
  type Point,
  poly,
  prism,
  proj,
  type Projector,
  type Ring,
  ringAt,
  rings,
  rrect,
  run,
  seg,
} from "./engine/iso";
import { tdone, tset, tval, tween } from "./engine/motion";
import { disposer, mk, pointer, put, register, solid } from "./engine/stage";

const RANGE = [12, 25, 38] as const;
const PRESS = 1.5;

const [BODY, BODY_CREASE] = rings(-65, -55, 65, 55, 10, 1.6);
const RECESS = rrect(-58, -49, -20, 49, 9, 7);
const PADS = [-37, 36].map((y) => rings(-49, y - 5, -29, y + 5, 3, 0.8));
const DISPLAY = rrect(-10, -44, 53, -7, 4, 7);
const BEZEL = rrect(-6, -40, 49, -11, 2, 6);
const MESSAGE = [
  { y: -32, from: 0, to: 24 },
  { y: -27, from: 0, to: 15 },
  { y: -20, from: 20, to: 42 },
];
/** Four rows of three; the keys dip less the farther they lie from the first. */
const KEYS = [0, 1, 2, 3].flatMap((row) =>
  [0, 1, 2].map((column) => {
    const [x, y] = [-7 + 19 * column, 4 + 11 * row];
    // The first key gets 1, a key three steps away 0.1, and those from four steps on 0. Without
    // the floor the last key, at five steps, would get -0.5 and rise.
    return { rings: rings(x, y, x + 14, y + 7, 2.3, 0.7), dip: Math.max(0, 1 - 0.3 * (row + column)) };
  }),
);
const HANDSET_CORNERS: Point[] = [
  [-55, -47],
  [-24, -47],
  [-24, -24],
  [-32, -17],
  [-32, 17],
  [-24, 24],
  [-24, 47],
  [-55, 47],
  [-55, 24],
  [-47, 17],
  [-47, -17],
  [-55, -24],
];
/**
 * The radii go with the corners by index, so both lists must keep the same order. A radius is cut
 * to half the shorter side: the 6 beside a slanted side of length 10.6 becomes 5.3.
 */
const HANDSET = fillet(HANDSET_CORNERS, [8, 8, 6, 5, 5, 6, 8, 8, 6, 5, 5, 6], 8);
/**
 * Keeps 15 of the 24 samples, which leaves each seam open at the corner nearest the viewer.
 */
const SEAMS = [rrect(-51, -43, -28, -27, 5, 7), rrect(-51, 27, -28, 43, 5, 7)].map((ring) => ring.slice(8, 23));
const GRILLE = [-37, -33, 33, 37].map((y) => rrect(-45, y, -34, y + 1, 0.5, 4));

/** Whether a point lies in a convex region grown by a margin. */
function isWithin(region: readonly Point[], [x, y]: Point, margin: number): boolean {
  // Signed distances from the line through each side. They share a sign inside the region, and
  // which sign depends on the winding, so both are accepted below. Neighbouring corners must
  // differ, or the division is by zero.
  const distances = region.map((a, i) => {
    const b = region[(i + 1) % region.length] ?? a;
    return ((b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0])) / Math.hypot(b[0] - a[0], b[1] - a[1]);
  });
  return distances.every((d) => d >= -margin) || distances.every((d) => d <= margin);
}

type Target = "handset" | "display" | undefined;

function hitTest(deck: Projector): (point: Point, active: Target) => Target {
  // The heights below belong to the drawing: 7 is the underside at rest, and 51 is the top face at
  // 13 plus the greatest lift of 38. They must change together.
  const at = (z: number) => HANDSET.map(([x, y]) => deck(x, y, z));
  // From its cradle to the greatest lift, so that a lifted handset isn't lost.
  const handset = hull([...at(7), ...at(51)]);
  const display = hull(ringAt(deck, DISPLAY, 0.4));
  return (point, active) => {
    // The active target keeps a wider margin, so that a pointer near an edge doesn't switch it
    // back and forth. The handset is asked first and wins where the regions overlap.
    if (isWithin(handset, point, active === "handset" ? 22 : 10)) return "handset";
    return isWithin(display, point, active === "display" ? 24 : 10) ? "display" : undefined;
  };
}

function draw(svg: SVGSVGElement) {
  const camera = Cam(45, 0.5, 1.62);
  fit(
    camera,
    [
      [-98, 68, 0],
      [65, 55, 0],
      [-65, 55, 0],
      [65, -55, 0],
      [-55, -50, 80],
    ],
    200,
    166,
  );
  const project = proj(camera);
  const front = facing(camera);
  /** Heights count from the phone's top, which slopes down towards the viewer. */
  const deck: Projector = (x, y, z) => project(x, y, z + 26 - 0.13 * y);
  const closed = (ring: Ring, z: number) => poly(ringAt(deck, ring, z));

  const g = mk("g", {}, svg);
  const path = (classes: string, d = "", parent: Element = g) => mk("path", { class: classes, d }, parent);
  // Comes first in the group, so that the body and the handset are painted over the cord.
  const cord = path("nf");
  // The foot stands level on the ground while the top slopes, so the silhouette needs two
  // projectors, where a prism takes one.
  put(solid(g), {
    sil: poly(hull([...ringAt(project, BODY, 0), ...ringAt(deck, BODY, 0)])),
    crease: open(ringAt(deck, run(BODY_CREASE, front), 0)),
  });
  path("nf lo", closed(RECESS, 0.2));
  for (const [ring, inner] of PADS) put(solid(g), prism(deck, front, ring, inner, 0, 3));
  const display = path("sil", closed(DISPLAY, 0.4));
  path("nf lo", closed(BEZEL, 0.5));
  const message = path("nf lo", MESSAGE.map(({ y, from, to }) => seg(deck(from, y, 0.6), deck(to, y, 0.6))).join(""));
  const keys = KEYS.map((key) => ({ ...key, shape: solid(g) }));
  const handset = mk("g", {}, g);
  const underside = path("sil", "", handset);
  const top = path("sil hi", "", handset);
  const seams = path("nf lo", "", handset);
  const grille = path("nf lo", "", handset);

  const outlineAt = (z: number) => poly(HANDSET.map(([x, y]) => deck(x, y, z)));
  // A cubic curve with a fixed start at the body. Its end rises with the handset, between
  // underside and top, and the control point before it by a fifth of the lift.
  const cordAt = (lift: number) => {
    const points = [project(-64, 18, 8), project(-30, 100, 0), project(-139, 51, 0.2 * lift), deck(-55, 39, 9 + lift)];
    const [start, ...rest] = points.map(([x, y]) => `${x},${y}`);
    return `M${start}C${rest.join(" ")}`;
  };

  let drawnLift: number | undefined;
  let drawnPress: number | undefined;
  return {
    deck,
    lift: (lift: number) => {
      if (lift === drawnLift) return;
      drawnLift = lift;
      underside.setAttribute("d", outlineAt(7 + lift));
      top.setAttribute("d", outlineAt(13 + lift));
      seams.setAttribute("d", SEAMS.map((seam) => open(ringAt(deck, seam, 13.1 + lift))).join(""));
      grille.setAttribute("d", GRILLE.map((slot) => closed(slot, 13.2 + lift)).join(""));
      cord.setAttribute("d", cordAt(lift));
    },
    press: (press: number) => {
      if (press === drawnPress) return;
      drawnPress = press;
      for (const {
        rings: [ring, inner],
        dip,
        shape,
      } of keys) {
        // At a full press of 1.5 the first key's top goes from 3 down to 1.5, while a key with dip
        // 0 stays at 3.
        put(shape, prism(deck, front, ring, inner, 0.5, 3 - press * dip));
      }
    },
    highlight: (target: Target) => {
      const isDisplay = target === "display";
      // The handset is also the bright part at rest; it dims only for the display.
      top.classList.toggle("hi", !isDisplay);
      display.classList.toggle("hi", isDisplay);
      message.classList.toggle("lo", !isDisplay);
    },
  };
}

const CAPTIONS = { handset: "call", display: "message" };

export const mountDeskPhone: Mount = ({ stage, svg, read }, initialReach) => {
  const undo = disposer();
  const drawing = draw(svg);
  const hit = hitTest(drawing.deck);
  const lift = tween(0);
  const press = tween(0);
  let reach = initialReach;
  let active: Target;

  // Registering runs this once straight away, which fills in the paths of handset, cord and keys
  // that were created empty.
  const loop = register(stage, (_, now) => {
    drawing.lift(tval(lift, now));
    drawing.press(tval(press, now));
    return !tdone(lift, now) || !tdone(press, now);
  });
  undo.add(loop.unregister);

  const retarget = () => {
    const now = performance.now();
    // Pointing at the display raises the handset just a little: 3 units for a reach of 25.
    tset(lift, active === "handset" ? reach : active === "display" ? 0.12 * reach : 0, now);
    tset(press, active ? PRESS : 0, now, 45);
    drawing.highlight(active);
    // The loop lets a finished figure sleep, so new tween targets would go undrawn without this.
    loop.wake();
  };
  const pick = (target: Target) => {
    // Pointer moves come in quick succession; those that stay on the same target end here.
    if (target === active) return;
    active = target;
    read.textContent = target ? CAPTIONS[target] : "rest";
    retarget();
  };
  undo.add(pointer(stage, { move: (point) => pick(hit(point, active)), leave: () => pick(undefined) }));
  undo.add(() => svg.replaceChildren());
  read.textContent = "rest";

  return {
    set: (value) => {
      // The clamp also keeps the lifted handset inside the region that the hit test was built for.
      reach = clamp(value, RANGE[0], RANGE[2]);
      retarget();
    },
    destroy: undo.dispose,
  };
};

export const DeskPhone = createHairlineFigure({
  name: "DeskPhone",
  id: "desk-phone",
  label: "Desk phone with a receiver, keypad, and message display",
  mount: mountDeskPhone,
  range: RANGE,
});
