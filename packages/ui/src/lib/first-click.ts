/** For buttons that give way to another: the second click of a double click isn't meant for what stands there by then. */
export const firstClick =
  (run: () => unknown) =>
  ({ detail }: { detail: number }): void => {
    if (detail < 2) void run();
  };
