import { FRAME_MS } from "./sound/frame";

/** After a longer pause of the machine the missed time isn't made up for. */
const MAX_LAG_MS = 200;

/** The pause between two looks while there is no call, so that the computer can rest. */
const REST_MS = 100;

/**
 * Calls `tick` fifty times a second by the clock while it returns true: a plain interval would drift, and the listeners
 * would run out of sound.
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
    // The next call begins at this moment; the time without calls isn't made up for.
    if (!isAnyone) next = now + REST_MS;
    timer = setTimeout(run, isAnyone ? FRAME_MS / 4 : REST_MS);
  };
  run();
  return () => clearTimeout(timer);
}
