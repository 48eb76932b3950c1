/** Long enough to go on typing, short enough for a member who waits for the result. */
const PAUSE_MS = 400;

interface Turn {
  save: () => Promise<boolean>;
  isDone: Promise<boolean>;
  end: (isDone: boolean | Promise<boolean>) => void;
}

const newTurn = (save: Turn["save"]): Turn => {
  let end!: Turn["end"];
  const isDone = new Promise<boolean>((resolve) => (end = resolve));
  return { save, isDone, end };
};

/**
 * For texts where saving each letter would be costly: saves the newest text after a pause in typing, one request at a
 * time, and settles the promises of all letters with its result.
 */
export function createAfterPause() {
  let waiting: Turn | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running = 0;

  /**
   * When the member leaves the page, the text is sent without waiting for the present request: the backend handles them
   * in order.
   */
  const flush = (): void => {
    clearTimeout(timer);
    timer = undefined;
    const turn = waiting;
    if (!turn) return;
    waiting = undefined;
    running += 1;
    turn.end(turn.save());
    const goOn = () => {
      running -= 1;
      if (running === 0 && timer === undefined) flush();
    };
    turn.isDone.then(goOn, goOn);
  };
  const endPause = () => {
    timer = undefined;
    if (running === 0) flush();
  };

  return {
    flush,
    isWaiting: (): boolean => waiting !== undefined,
    save: (save: Turn["save"]): Promise<boolean> => {
      if (waiting) waiting.save = save;
      else waiting = newTurn(save);
      clearTimeout(timer);
      timer = setTimeout(endPause, PAUSE_MS);
      return waiting.isDone;
    },
  };
}
