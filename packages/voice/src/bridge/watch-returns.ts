const RETURN_MS = 1000;
const WAKE_CHECK_MS = 5000;
const SLEEP_MS = 15_000;

/** The member sees the page and the machine believes that it is online. */
export const isPresent = (): boolean => document.visibilityState === "visible" && navigator.onLine;

export interface ReturnOptions {
  /** While true, a return has nothing to add. */
  readonly isBusy: () => boolean;
  readonly onReturn: () => void;
}

/** Notices when the member comes back to the page, or the machine wakes up. Gives what ends the watch. */
export function watchReturns({ isBusy, onReturn }: ReturnOptions): () => void {
  const watch = new AbortController();
  const { signal } = watch;
  let lastReturn = 0;
  let lastCheck = Date.now();

  const handle = () => {
    if (!isPresent()) return;
    const now = Date.now();
    lastCheck = now;
    if (isBusy() || now - lastReturn < RETURN_MS) return;
    lastReturn = now;
    onReturn();
  };
  for (const name of ["focus", "online", "pageshow"]) window.addEventListener(name, handle, { signal });
  for (const name of ["visibilitychange", "resume"]) document.addEventListener(name, handle, { signal });

  // A timer that comes much too late has slept with the machine.
  const wakeCheck = setInterval(() => {
    const now = Date.now();
    const hasSlept = now - lastCheck > SLEEP_MS;
    lastCheck = now;
    if (hasSlept) handle();
  }, WAKE_CHECK_MS);
  signal.addEventListener("abort", () => clearInterval(wakeCheck));
  return () => watch.abort();
}
