/** Lets a few pieces of work run at once and a few more wait. For the rest it fails as `refusal` says. */
export function createTurns(atOnce: number, waiting: number, refusal: () => Error) {
  const queue: (() => void)[] = [];
  let running = 0;
  return async <T>(work: () => Promise<T>): Promise<T> => {
    if (running < atOnce) running += 1;
    else if (queue.length >= waiting) throw refusal();
    // Whoever ends hands over the place, so that nobody who comes now can take it.
    else await new Promise<void>((next) => queue.push(next));
    try {
      return await work();
    } finally {
      const next = queue.shift();
      if (next) next();
      else running -= 1;
    }
  };
}
