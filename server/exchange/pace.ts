import { FRAME_MS } from "./sound/frame";

/** After a longer pause of the machine the missed time isn't made up for. */
const MAX_LAG_MS = 200;

/** Calls `tick` fifty times a second by the clock: an interval alone would drift and starve the listeners. */
export function keepPace(tick: () => void): () => void {
  let next = performance.now();
  const timer = setInterval(() => {
    const now = performance.now();
    if (now - next > MAX_LAG_MS) next = now;
    while (next <= now) {
      next += FRAME_MS;
      tick();
    }
  }, FRAME_MS / 4);
  return () => clearInterval(timer);
}
