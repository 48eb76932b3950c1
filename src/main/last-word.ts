import { randomUUID } from "node:crypto";
import { Deferred, Effect } from "effect";
import type { Push } from "./channels";
import type { Log } from "./log";
import type { Tasks } from "./scope";
import type { Page, Window } from "./shell/port";

export interface LastWord {
  /** Lets the page save its work before its window closes. Tells whether it has. */
  wait: (window: Window) => Effect.Effect<boolean>;
  /** The page's answer: everything is saved, or can't be. */
  acknowledge: (window: Window, id: unknown, isDone?: boolean) => void;
  /** The window of this page while its answer is awaited. */
  closingWindow: (page: Page) => Window | undefined;
}

interface LastWordOptions {
  log: Log;
  tasks: Tasks;
  /** Asks the page. Its answer repeats the id that was sent. */
  ask: Push<string>;
  patience: number;
  /** Logged when the page couldn't save everything. */
  missing: string;
}

export function makeLastWord({ log, tasks, ask, patience, missing }: LastWordOptions): LastWord {
  const closing = new Map<Window, { id: string; end: (isDone: boolean) => void }>();

  const wait = (window: Window) =>
    Effect.gen(function* () {
      if (window.destroyed() || window.page.gone()) return true;
      const id = randomUUID();
      const outcome = yield* Deferred.make<boolean>();
      const end = (isDone: boolean) => void Deferred.doneUnsafe(outcome, Effect.succeed(isDone));
      const gone = () => end(true);
      const listeners = [window.page.on("destroyed", gone), window.page.on("process-gone", gone)];
      closing.set(window, { id, end });
      window.page.send(ask.name, id);
      // The release of a resource can't be interrupted, so a time-out around it would have to wait for it too.
      const late = Effect.sync(() => end(false));
      tasks(Effect.andThen(Effect.sleep(patience), late));
      const isDone = yield* Deferred.await(outcome);
      if (!isDone) log(missing);
      closing.delete(window);
      for (const off of listeners) off();
      return isDone;
    });

  return {
    wait,
    acknowledge: (window, id, isDone = true) => {
      const last = closing.get(window);
      if (last?.id === id) last?.end(isDone);
    },
    closingWindow: (page) => [...closing.keys()].find((window) => window.page === page),
  };
}
