import { Cause, Clock, Effect, Exit, Scope, type Semaphore } from "effect";
import type { Log } from "../log";
import type { Tasks } from "../scope";
import { ABORTED_LOAD, type Off, type Window } from "../shell/port";
import type { AudioWindow } from "../windows/windows";
import { type AudioLine, makeAudioLine, type Publish } from "./audio-line";
import type { LastWord } from "../last-word";
import { voiceDisconnectedEvent } from "./voice-packets";

const RESTART_DELAYS_MS = [1000, 3000, 10_000];
const RESTART_WINDOW_MS = 60_000;

interface AudioSessionOptions {
  create: () => AudioWindow;
  publish: Publish;
  log: Log;
  tasks: Tasks;
  shutdown: LastWord;
  /** Held while windows are being changed. */
  lock: Semaphore.Semaphore;
  /** Closing it ends the session's window in order. */
  scope: Scope.Scope;
  /** False as soon as another session, or none, is wanted. */
  isCurrent: () => boolean;
}

/** The audio page that is running now. */
interface LiveAudio {
  readonly window: Window;
  readonly line: AudioLine;
}

interface Live extends LiveAudio {
  readonly scope: Scope.Closeable;
  lost: boolean;
}

export interface AudioSession {
  start: Effect.Effect<void>;
  live: () => LiveAudio | undefined;
}

/** Keeps an audio page running for one signed-in session: after a crash there is a new one, however often. */
export function makeAudioSession(options: AudioSessionOptions): AudioSession {
  const { create, publish, log, tasks, shutdown, lock, scope, isCurrent } = options;
  let live: Live | undefined;
  let restarts: number[] = [];

  const start: Effect.Effect<void> = Effect.gen(function* () {
    if (live || !isCurrent()) return;
    const windowScope = yield* Scope.fork(scope);
    const created = yield* Effect.exit(Effect.try({ try: create, catch: (error) => error }));
    if (Exit.isFailure(created)) {
      log("Couldn't create the audio window", Cause.squash(created.cause));
      yield* Scope.close(windowScope, Exit.void);
      return yield* scheduleRestart;
    }
    const { window, load } = created.value;
    const entry: Live = { window, line: makeAudioLine(window, publish), scope: windowScope, lost: false };
    const listeners = watch(entry);
    live = entry;
    yield* Scope.addFinalizer(windowScope, release(entry, listeners));
    const loaded = Effect.catch(load, (error) =>
      Effect.sync(() => lost(entry, "Audio renderer failed to load", error)),
    );
    yield* Effect.forkIn(loaded, windowScope);
  });

  const scheduleRestart = Effect.gen(function* () {
    if (!isCurrent()) return;
    const now = yield* Clock.currentTimeMillis;
    restarts = restarts.filter((time) => now - time < RESTART_WINDOW_MS);
    const delay = RESTART_DELAYS_MS[restarts.length] ?? RESTART_WINDOW_MS;
    restarts.push(now);
    yield* Effect.forkIn(Effect.andThen(Effect.sleep(delay), lock.withPermit(start)), scope);
  });

  function watch(entry: Live): Off[] {
    const { page } = entry.window;
    return [
      page.on("process-gone", (reason) => lost(entry, `Audio renderer exited (${reason})`)),
      page.on("load-failed", (code, description) => {
        if (code !== ABORTED_LOAD) lost(entry, `Audio renderer failed to load (${code} ${description})`);
      }),
      page.on("bridge-failed", (error) => lost(entry, "The audio bridge script failed", error)),
      entry.window.on("closed", () => lost(entry, "Audio window closed")),
    ];
  }

  function lost(entry: Live, reason: string, error?: unknown): void {
    if (live !== entry) return;
    log(reason, error);
    entry.lost = true;
    detach(entry);
    if (!entry.window.destroyed()) entry.window.destroy();
    tasks(Effect.andThen(Scope.close(entry.scope, Exit.void), scheduleRestart));
  }

  function detach(entry: Live): void {
    if (live !== entry) return;
    live = undefined;
    entry.line.close();
    publish(voiceDisconnectedEvent());
  }

  const release = (entry: Live, listeners: Off[]) =>
    Effect.gen(function* () {
      const { window } = entry;
      const isGone = entry.lost || window.destroyed();
      detach(entry);
      if (!isGone) yield* shutdown.wait(window);
      for (const off of listeners) off();
      if (!window.destroyed()) window.destroy();
    });

  return { start, live: () => live };
}
