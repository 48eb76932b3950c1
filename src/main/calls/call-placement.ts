import type { Rect } from "../shell/port";

const WIDTH = 420;
const HEIGHT = 96;
const GAP = 16;
const STEP = HEIGHT + GAP;

/** The first position without a window, so that a new call doesn't cover an old one. */
export function freeSlot(taken: readonly number[]): number {
  let slot = 0;
  while (taken.includes(slot)) slot += 1;
  return slot;
}

/** From the top right corner downwards, beginning again when the screen is full. */
export function placement(area: Rect, slot: number): Rect {
  return {
    x: area.x + Math.max(0, area.width - WIDTH - GAP),
    y: area.y + GAP + ((slot * STEP) % Math.max(STEP, area.height - HEIGHT)),
    width: WIDTH,
    height: HEIGHT,
  };
}
