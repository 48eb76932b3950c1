/** Lets some tasks run at once and some more wait. Any further one fails with `refusal`. */
export function createTurns(atOnce: number, waiting: number, refusal: () => Error) {
  const queue: (() => void)[] = [];
  let running = 0;
  return async <T>(work: () => Promise<T>): Promise<T> => {
    if (running < atOnce) running += 1;
    else if (queue.length >= waiting) throw refusal();
    // A task that ends hands its place to the next in the queue, so that a new one can't take it.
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
