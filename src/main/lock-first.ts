import type { ProgramOptions } from "./supervise";

/**
 * Runs the desktop program to its end. The lock comes first, because the platform starts together with it and takes
 * most of the start's time: the rest of the program's code is loaded meanwhile.
 */
export async function lockFirst(options: ProgramOptions): Promise<void> {
  options.shell.enableFeature("CanvasDrawElement");
  const isFirst = options.shell.lock();
  // Loading the program's code now would delay the lock. A failure is told to the user further on.
  await isFirst.catch(() => {});
  const { supervise } = await import("./supervise");
  return supervise(options, isFirst);
}
