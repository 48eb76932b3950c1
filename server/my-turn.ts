/**
 * The start script runs all programs at once, so that each loads while the others do. Settles once the programs that
 * this one needs are serving; without the start script, at once.
 */
export const myTurn = (): Promise<void> =>
  process.env.VELTO_TURNS === "1"
    ? new Promise((resolve) => process.once("message", () => resolve()))
    : Promise.resolve();
