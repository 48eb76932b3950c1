import type { Size } from "./flow-nodes";

export interface Point {
  x: number;
  y: number;
}
export type Box = Point & Size;
export type Side = "left" | "right" | "top" | "bottom";

const centerOf = ({ x, y, width, height }: Box): Point => ({ x: x + width / 2, y: y + height / 2 });

/** Where the line between the centres of two boxes leaves the first box. */
function crossingPoint(box: Box, other: Box): Point {
  const from = centerOf(box);
  const to = centerOf(other);
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const across = dx / box.width;
  const down = dy / box.height;
  const share = 1 / (Math.abs(across - down) + Math.abs(across + down) || 1);
  return { x: from.x + dx * share, y: from.y + dy * share };
}

function sideOf(point: Point, { x, y, width, height }: Box): Side {
  const px = Math.round(point.x);
  const py = Math.round(point.y);
  if (px <= Math.round(x) + 1) return "left";
  if (px >= Math.round(x) + width - 1) return "right";
  if (py <= Math.round(y) + 1) return "top";
  return py >= Math.round(y) + height - 1 ? "bottom" : "top";
}

const measurable = (box: Box): Box => ({ ...box, width: Math.max(1, box.width), height: Math.max(1, box.height) });

/** The ends of a connector that may touch its boxes at any place. */
export function getEdgeParams(from: Box, to: Box) {
  const source = measurable(from);
  const target = measurable(to);
  const start = crossingPoint(source, target);
  const end = crossingPoint(target, source);
  return {
    sx: start.x,
    sy: start.y,
    sourceSide: sideOf(start, source),
    tx: end.x,
    ty: end.y,
    targetSide: sideOf(end, target),
  };
}

const GAP = 8;

const overlaps = (a: Box, b: Box): boolean =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

/**
 * The centre of a connector's label. There is no room for words between the last route and the end: there the label
 * moves aside or, if that would cover something, above both.
 */
export function placeLabel(point: Point, label: Size, source: Box, target: Box): Point {
  const places = [
    point,
    { x: source.x + source.width + GAP + label.width / 2, y: point.y },
    { x: point.x, y: Math.min(source.y, target.y) - GAP - label.height / 2 },
  ];
  const isFree = ({ x, y }: Point) => {
    const box = { x: x - label.width / 2, y: y - label.height / 2, ...label };
    return !overlaps(box, source) && !overlaps(box, target);
  };
  return places.find(isFree) ?? point;
}
