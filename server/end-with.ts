/** Closes a program in order when it is asked to end, or when the one that started it is gone. */
export function endWith(close: () => Promise<unknown>): void {
  let isEnding = false;
  const end = () => {
    if (isEnding) return;
    isEnding = true;
    void close().then(() => process.exit(0));
  };
  for (const signal of ["SIGTERM", "SIGINT", "disconnect"] as const) process.on(signal as "disconnect", end);
}
