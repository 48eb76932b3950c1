/** For buttons that are replaced by another one when pressed: the second click of a double click would press that. */
export const firstClick =
  <Click extends { detail: number }>(run: (event: Click) => unknown) =>
  (event: Click): void => {
    if (event.detail < 2) void run(event);
  };
