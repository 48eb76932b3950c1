import type { ProgramOptions } from "./supervise";

/**
 * Runs the desktop program to its end. The lock comes before all else, since the platform comes up with it and takes
 * most of the time of a start: the rest of the program is read meanwhile.
 */
export async function lockFirst(options: ProgramOptions): Promise<void> {
  options.shell.enableFeature("CanvasDrawElement");
  const isFirst = options.shell.lock();
  // Reading the program would keep the lock waiting. A failure is told to the user further on.
  await isFirst.catch(() => {});
  const { supervise } = await import("./supervise");
  return supervise(options, isFirst);
}
