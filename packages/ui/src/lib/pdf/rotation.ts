// Rotations are whole clockwise quarter turns; degrees appear only where a file stores them.

export type Size = { width: number; height: number };
export type Point = { x: number; y: number };

/** Quarter turns added to single pages by their index. A page that isn't turned has no entry. */
export type PageRotationDeltas = ReadonlyMap<number, number>;

export const normalizeRotation = (rotation: number) => ((rotation % 4) + 4) % 4;
export const rotationToDegrees = (rotation: number) => rotation * 90;
export const normalizeDegrees = (degrees: number) => ((degrees % 360) + 360) % 360;
export const isQuarterTurn = (rotation: number) => rotation % 2 === 1;

export function getRotatedDimensions({ width, height, rotation }: Size & { rotation: number }): Size {
  return isQuarterTurn(rotation) ? { width: height, height: width } : { width, height };
}

export const getRotatedPageDimensions = ({ width, height }: Size, rotation: number) =>
  getRotatedDimensions({ width, height, rotation });

/** A place on a page, as shares of its width and height, after the page was turned. */
export function turnShare({ x, y }: Point, rotation: number): Point {
  switch (normalizeRotation(rotation)) {
    case 1:
      return { x: 1 - y, y: x };
    case 2:
      return { x: 1 - x, y: 1 - y };
    case 3:
      return { x: y, y: 1 - x };
    default:
      return { x, y };
  }
}

/** The same map with some pages turned further. */
export function turnPages(deltas: PageRotationDeltas, pageIndexes: Iterable<number>, direction: 1 | -1) {
  const turned = new Map(deltas);
  for (const index of pageIndexes) {
    const next = normalizeRotation((turned.get(index) ?? 0) + direction);
    if (next === 0) turned.delete(index);
    else turned.set(index, next);
  }
  return turned;
}
