/**
 * The start script runs all programs at once, so that each loads while those that it needs do. Settles once they serve;
 * started by anybody else, a program finds them there.
 */
export const myTurn = (): Promise<void> =>
  process.env.VELTO_TURNS === "1"
    ? new Promise((resolve) => process.once("message", () => resolve()))
    : Promise.resolve();
