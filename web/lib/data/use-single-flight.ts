import { useCallback, useState } from "react";

type Run<Args extends unknown[], Result> = (...args: Args) => Promise<Result> | Result;

interface Request<Args extends unknown[], Result> {
  run: Run<Args, Result>;
  args: Args;
  callers: { resolve: (result: Result) => void; reject: (error: unknown) => void }[];
}

/**
 * Lets one call of a function run at a time. Calls that come meanwhile become a single one with the latest arguments,
 * whose outcome all of their callers get.
 */
export function createSingleFlight<Args extends unknown[], Result>() {
  let inFlight = false;
  let upNext: Request<Args, Result> | undefined;

  const fly = async (first: Request<Args, Result>) => {
    inFlight = true;
    let request: Request<Args, Result> | undefined = first;
    while (request) {
      const { run, args, callers }: Request<Args, Result> = request;
      try {
        const result = await run(...args);
        for (const caller of callers) caller.resolve(result);
      } catch (error) {
        for (const caller of callers) caller.reject(error);
      }
      request = upNext;
      upNext = undefined;
    }
    inFlight = false;
  };

  return (run: Run<Args, Result>, args: Args): Promise<Result> =>
    new Promise((resolve, reject) => {
      const caller = { resolve, reject };
      if (inFlight) upNext = { run, args, callers: [...(upNext?.callers ?? []), caller] };
      else void fly({ run, args, callers: [caller] });
    });
}

/** Runs one request of a control at a time; the latest one made meanwhile follows. */
export function useSingleFlight<Args extends unknown[], Result>(
  run: Run<Args, Result>,
): (...args: Args) => Promise<Result> {
  const [flight] = useState(createSingleFlight<Args, Result>);
  return useCallback((...args: Args) => flight(run, args), [flight, run]);
}
