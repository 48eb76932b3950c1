import { FRAME_MS } from "./sound/frame";

/** After a longer pause of the machine the missed time isn't made up for. */
const MAX_LAG_MS = 200;

/** Between calls, so that a computer on which nobody speaks can rest. */
const REST_MS = 100;

/**
 * Calls `tick` fifty times a second by the clock, as long as it tells that somebody is there: an interval alone would
 * drift and starve the listeners.
 */
export function keepPace(tick: () => boolean): () => void {
  let next = performance.now();
  let timer: ReturnType<typeof setTimeout>;
  const run = () => {
    const now = performance.now();
    if (now - next > MAX_LAG_MS) next = now;
    let isAnyone = true;
    while (isAnyone && next <= now) {
      next += FRAME_MS;
      isAnyone = tick();
    }
    // Whoever comes next begins at that moment; nothing is to be made up for.
    if (!isAnyone) next = now + REST_MS;
    timer = setTimeout(run, isAnyone ? FRAME_MS / 4 : REST_MS);
  };
  run();
  return () => clearTimeout(timer);
}
