import type { ProgramOptions } from "./supervise";

/**
 * The whole life of the desktop program. The platform takes most of the time of a start: it comes up with the lock,
 * while the rest of the program is still being read.
 */
export async function program(options: ProgramOptions): Promise<void> {
  options.shell.enableFeature("CanvasDrawElement");
  const isFirst = options.shell.lock();
  // A failure is told to the user further on.
  isFirst.catch(() => {});
  const { live } = await import("./supervise");
  return live(options, isFirst);
}
