/** For buttons that give way to another: the second click of a double click isn't meant for what stands there by then. */
export const firstClick =
  <Click extends { detail: number }>(run: (event: Click) => unknown) =>
  (event: Click): void => {
    if (event.detail < 2) void run(event);
  };

/**
 * For buttons that go with their row: by the second click of a double click the next row has moved up. Whoever clicks on
 * means the rows that follow.
 */
export const removingClick =
  <Click extends { detail: number }>(run: (event: Click) => unknown) =>
  (event: Click): void => {
    if (event.detail !== 2) void run(event);
  };
