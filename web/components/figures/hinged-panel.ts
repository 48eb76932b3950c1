import type { FigureContext, FigureHandle } from "./figure";
import { clamp, type Point, rad, type World } from "./engine/iso";
import { spring, stepS } from "./engine/motion";
import { disposer, pointer, register } from "./engine/stage";

/** A flat panel that turns about a hinge; u runs across it, v from the hinge to its free edge. */
export type HingedPanel = {
  /** Angle at rest, and the least and greatest reach, in degrees. */
  rest: number;
  range: readonly [low: number, high: number];
  height: number;
  /** How far beside the middle, before the hinge and behind the free edge the pointer still holds the panel. */
  hold: { side: number; from: number; to: number };
  /** Where a point of the panel stands on the screen while the panel is turned by `angle` radians. */
  place: (u: number, v: number, angle: number) => Point;
  /** What the figure says while held, for a target in degrees. */
  caption: (target: number) => string;
  draw: (angle: number, isHeld: boolean) => void;
};

export type Pose = (u: number, v: number, angle: number) => World;

/** Reads screen points in the coordinates of the panel at rest, wherever the panel is drawn at the moment. */
function panelCoordinates({ place, rest }: HingedPanel): (point: Point) => Point {
  const [o, p1, p2] = [place(0, 0, rad(rest)), place(1, 0, rad(rest)), place(0, 1, rad(rest))];
  const ex = [p1[0] - o[0], p1[1] - o[1]] as const;
  const ey = [p2[0] - o[0], p2[1] - o[1]] as const;
  const det = ex[0] * ey[1] - ex[1] * ey[0];
  return ([x, y]) => {
    const [dx, dy] = [x - o[0], y - o[1]];
    return [(dx * ey[1] - dy * ey[0]) / det, (ex[0] * dy - ex[1] * dx) / det];
  };
}

/** Lets a drawn panel follow the pointer: the nearer to its free edge, the further it opens. */
export function mountHingedPanel(
  { stage, svg, read }: FigureContext,
  initialReach: number,
  panel: HingedPanel,
): FigureHandle {
  const { rest, range, height, hold } = panel;
  const undo = disposer();
  const coordinates = panelCoordinates(panel);
  const angle = spring(rad(rest));
  let reach = initialReach;
  let position: number | undefined;

  const loop = register(stage, (dt) => {
    const isMoving = stepS(angle, dt);
    panel.draw(angle.x, position !== undefined);
    return isMoving;
  });
  undo.add(loop.unregister);

  const retarget = () => {
    const target = position === undefined ? rest : rest + (reach - rest) * position;
    angle.t = rad(target);
    read.textContent = position === undefined ? "rest" : panel.caption(target);
    loop.wake();
  };
  const move = (point: Point) => {
    const [u, v] = coordinates(point);
    const isHeld = Math.abs(u) <= hold.side && v >= hold.from && v <= hold.to;
    position = isHeld ? clamp(v / height, 0, 1) : undefined;
    retarget();
  };
  const leave = () => {
    position = undefined;
    retarget();
  };
  undo.add(pointer(stage, { move, leave }));
  undo.add(() => svg.replaceChildren());
  read.textContent = "rest";

  return {
    set: (value) => {
      reach = clamp(value, ...range);
      retarget();
    },
    destroy: undo.dispose,
  };
}
