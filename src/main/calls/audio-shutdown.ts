import { randomUUID } from "node:crypto";
import { Deferred, Effect } from "effect";
import { IPC } from "../channels";
import type { Log } from "../log";
import type { Tasks } from "../scope";
import type { Page, Window } from "../shell/port";

const PATIENCE_MS = 4000;

export interface AudioShutdown {
  /** Lets the page hang up and close its devices first. */
  wait: (window: Window) => Effect.Effect<void>;
  acknowledge: (window: Window, id: unknown) => void;
  /** The window of this page while its last word is awaited. */
  closingWindow: (page: Page) => Window | undefined;
}

export function makeAudioShutdown(log: Log, tasks: Tasks): AudioShutdown {
  const closing = new Map<Window, { id: string; done: () => void }>();

  const wait = (window: Window) =>
    Effect.gen(function* () {
      if (window.destroyed() || window.page.gone()) return;
      const id = randomUUID();
      const outcome = yield* Deferred.make<"done" | "late">();
      const end = (result: "done" | "late") => void Deferred.doneUnsafe(outcome, Effect.succeed(result));
      const done = () => end("done");
      const listeners = [window.page.on("destroyed", done), window.page.on("process-gone", done)];
      closing.set(window, { id, done });
      window.page.send(IPC.audioShutdown.name, id);
      // A release can't be interrupted, so a time-out around the waiting would itself have to wait.
      const late = Effect.sync(() => end("late"));
      tasks(Effect.andThen(Effect.sleep(PATIENCE_MS), late));
      if ((yield* Deferred.await(outcome)) === "late") log("Audio renderer didn't acknowledge shutdown in time.");
      closing.delete(window);
      for (const off of listeners) off();
    });

  return {
    wait,
    acknowledge: (window, id) => {
      const last = closing.get(window);
      if (last?.id === id) last?.done();
    },
    closingWindow: (page) => [...closing.keys()].find((window) => window.page === page),
  };
}
