import { Cause, Effect, Exit, type Scope } from "effect";
import type { Log } from "./log";
import { listen, makeTasks, native } from "./scope";
import type { Off } from "./shell/port";

export const INITIAL_UPDATE_DELAY_MS = 5000;
export const UPDATE_INTERVAL_MS = 14_400_000;
const CALL_CHECK_MS = 5000;

export interface UpdateEvents {
  available: [];
  cancelled: [];
  failed: [error: unknown];
  downloaded: [version: string];
}

/** Finds, downloads and verifies updates; it installs only when told to. */
export interface UpdateClient {
  on: <K extends keyof UpdateEvents>(event: K, listener: (...values: UpdateEvents[K]) => void) => Off;
  /** The download that the check started, if any. */
  check(): Promise<{ finished: Promise<unknown>; cancel(): void } | null>;
  quitAndInstall: (silent: boolean, startAgain: boolean) => void;
}

interface UpdatesOptions {
  packaged: boolean;
  client: () => Promise<UpdateClient>;
  log: Log;
  /** During a call the member isn't asked, because Enter, typed into their notes, would answer the question. */
  isOnCall: () => boolean;
  /** Asks whether to restart now. */
  prompt: (version: string) => Effect.Effect<boolean, unknown>;
  /** Tells whether the program ends: the member may stay because of unsaved changes. */
  requestQuit: Effect.Effect<boolean, unknown>;
  /** The platform is about to quit. */
  onQuit: (listener: () => void) => Off;
  exit: (code: number) => void;
}

/** Called with the exit code at the very end; true when the update client ends the process itself. */
export type FinishQuit = (code: number) => boolean;

const nothingToInstall: FinishQuit = () => false;

export const makeUpdates = (options: UpdatesOptions): Effect.Effect<FinishQuit, never, Scope.Scope> =>
  Effect.gen(function* () {
    const { packaged, log, isOnCall, prompt, requestQuit, onQuit, exit } = options;
    if (!packaged) return nothingToInstall;
    const found = yield* Effect.exit(native(options.client));
    if (Exit.isFailure(found)) {
      log("Couldn't start desktop updates", Cause.squash(found.cause));
      return nothingToInstall;
    }
    const client = found.value;
    const prompted = new Set<string>();
    let closed = false;
    let available = false;
    let readyVersion: string | null = null;
    let promptOpen = false;
    let restartRequested = false;
    let installRequested = false;

    const tasks = yield* makeTasks(log);

    const callOver = Effect.gen(function* () {
      while (isOnCall()) yield* Effect.sleep(CALL_CHECK_MS);
    });

    const ask = (version: string) =>
      Effect.suspend(() => {
        if (closed || promptOpen || prompted.has(version)) return Effect.void;
        prompted.add(version);
        promptOpen = true;
        return callOver.pipe(
          Effect.andThen(prompt(version)),
          Effect.flatMap((restart) => {
            if (!restart || closed) return Effect.void;
            // Set before the quit, because the quit interrupts this task.
            restartRequested = true;
            return Effect.map(requestQuit, (quits) => (restartRequested = quits));
          }),
          Effect.catch((error) =>
            Effect.sync(() => {
              restartRequested = false;
              log("Couldn't show the desktop update prompt", error);
            }),
          ),
          Effect.ensuring(Effect.sync(() => (promptOpen = false))),
        );
      });

    const listeners: (() => Off)[] = [
      () => client.on("available", () => (available = true)),
      () => client.on("cancelled", () => (available = false)),
      () =>
        client.on("failed", (error) => {
          available = false;
          log("Desktop update failed", error);
        }),
      () =>
        client.on("downloaded", (version) => {
          if (closed) return;
          readyVersion = version;
          tasks(ask(version));
        }),
    ];
    for (const attach of listeners) yield* listen(attach);

    const check = Effect.gen(function* () {
      if (closed || available || readyVersion !== null) return;
      const download = yield* native(() => client.check());
      if (!download) return;
      const cancel = Effect.sync(() => {
        if (readyVersion === null) download.cancel();
      });
      yield* Effect.onInterrupt(
        native(() => download.finished),
        () => cancel,
      );
    }).pipe(
      Effect.catch((error) =>
        Effect.sync(() => {
          available = false;
          log("Couldn't check for desktop updates", error);
        }),
      ),
    );
    const again = Effect.forever(Effect.andThen(Effect.sleep(UPDATE_INTERVAL_MS), check));
    yield* Effect.forkScoped(Effect.sleep(INITIAL_UPDATE_DELAY_MS).pipe(Effect.andThen(check), Effect.andThen(again)));
    yield* Effect.addFinalizer(() => Effect.sync(() => (closed = true)));

    return (code) => {
      if (!closed || code !== 0 || readyVersion === null || installRequested) return false;
      installRequested = true;
      const offs: Off[] = [];
      const stopListening = () => offs.splice(0).forEach((off) => off());
      const failed = (error: unknown) => {
        stopListening();
        log("Couldn't install the desktop update", error);
      };
      offs.push(
        client.on("failed", (error) => {
          failed(error);
          exit(code);
        }),
        onQuit(() => {
          stopListening();
          exit(code);
        }),
      );
      try {
        client.quitAndInstall(true, restartRequested);
        return true;
      } catch (error) {
        failed(error);
        return false;
      }
    };
  });
