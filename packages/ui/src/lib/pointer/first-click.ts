/** For buttons that give way to another: the second click of a double click isn't meant for what stands there by then. */
export const firstClick =
  <Click extends { detail: number }>(run: (event: Click) => unknown) =>
  (event: Click): void => {
    if (event.detail < 2) void run(event);
  };
