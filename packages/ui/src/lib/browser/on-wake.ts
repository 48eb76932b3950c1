const CHECK_MS = 5000;
const SLEEP_MS = 15_000;

const callbacks = new Set<() => void>();
let checks: ReturnType<typeof setInterval> | undefined;

function startChecks(): ReturnType<typeof setInterval> {
  let last = Date.now();
  return setInterval(() => {
    const now = Date.now();
    const hasSlept = now - last > SLEEP_MS;
    last = now;
    if (hasSlept) for (const callback of [...callbacks]) callback();
  }, CHECK_MS);
}

/** Runs the callback a few seconds after the computer wakes. Returns a function that stops watching. */
export function onWake(callback: () => void): () => void {
  callbacks.add(callback);
  checks ??= startChecks();
  return () => {
    callbacks.delete(callback);
    if (callbacks.size > 0) return;
    clearInterval(checks);
    checks = undefined;
  };
}
