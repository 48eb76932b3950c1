/*
 * Keeps at most one live audio window for the signed-in session and carries voice packets between
 * it and the app. switchSession records the desired key, then reconcile closes the old session's
 * scope before it starts the next. Each window has a scope under its session's, so closing the
 * session also releases the window. App packets queue until markReady, while a window that fails
 * goes through lost, which may schedule a restart. Swaps and starts share one lock; the event
 * callbacks don't take it and instead compare their window with live.
 */
import { randomUUID } from "node:crypto";
import { Cause, Clock, Deferred, Effect, Exit, Scope, Semaphore } from "effect";
import { IPC } from "./channels";
import type { Log } from "./log";
import { makeTasks } from "./scope";
import type { Off, Window } from "./shell/port";
import { UNAVAILABLE, voiceDisconnectedEvent, voiceErrorResponse, type VoicePacket } from "./voice-packets";
import type { AudioWindow } from "./windows";

const SHUTDOWN_TIMEOUT_MS = 4000;
/**
 * The count of recent restarts picks the delay: the first waits 1000 ms, the second 3000, the
 * third 10 000, and a fourth within RESTART_WINDOW_MS is refused.
 */
const RESTART_DELAYS_MS = [1000, 3000, 10_000];
const RESTART_WINDOW_MS = 60_000;
const MAX_QUEUE = 200;
const ABORTED_LOAD = -3;

export interface AudioOptions {
  create: () => AudioWindow;
  publish: (packet: VoicePacket) => void;
  log: Log;
}

export interface Audio {
  /** Completes when the window of the old key is gone and that of the new one exists. */
  switchSession: (key: string | null) => Effect.Effect<void>;
  fromApp: (packet: VoicePacket) => void;
  fromAudio: (window: Window, packet: VoicePacket) => void;
  /** The audio page listens now. */
  markReady: (window: Window) => void;
  acknowledgeShutdown: (window: Window, id: unknown) => void;
  closingWindow: (page: Window["page"]) => Window | undefined;
  window: () => Window | undefined;
}

/** One signed-in session's claim to a voice runtime, over all the windows it takes. */
interface Session {
  readonly key: string;
  readonly scope: Scope.Closeable;
  /**
   * Times in milliseconds. They belong to the session, not the window, so that the count outlives
   * each failed window.
   */
  restarts: number[];
}

interface Live {
  readonly session: Session;
  readonly window: Window;
  readonly scope: Scope.Closeable;
  readonly queue: VoicePacket[];
  ready: boolean;
  /**
   * Set when the window failed by itself, so that release skips the shutdown handshake.
   */
  lost: boolean;
}

/** Owns the hidden window that holds the telephony device and the microphone. */
export const makeAudio = ({ create, publish, log }: AudioOptions): Effect.Effect<Audio, never, Scope.Scope> =>
  Effect.gen(function* () {
    const lock = Semaphore.makeUnsafe(1);
    const closing = new Set<Window>();
    const acknowledgements = new Map<string, () => void>();
    // May run ahead of session while reconcile waits for the lock or closes the old one.
    let desired: string | null = null;
    let session: Session | undefined;
    let live: Live | undefined;
    let closed = false;

    const tasks = yield* makeTasks(log);
    // Finalizers run in reverse order, so this one precedes any that makeTasks registered:
    // shutDown still needs tasks for its time-out.
    yield* Effect.addFinalizer(() => {
      closed = true;
      desired = null;
      return reconcile;
    });

    const isCurrent = (candidate: Session) => !closed && session === candidate && candidate.key === desired;

    const reconcile = lock.withPermit(
      Effect.uninterruptible(
        Effect.gen(function* () {
          // desired is read again after the old session has closed. If the key goes from A to B
          // and then to C while A is closing, this run starts C at once and B never gets a window.
          if (session && (closed || session.key !== desired)) {
            const old = session;
            // Cleared before the scope closes, so isCurrent is already false and nothing restarts
            // the old session meanwhile.
            session = undefined;
            yield* Scope.close(old.scope, Exit.void);
          }
          if (!session && desired !== null && !closed) {
            session = { key: desired, scope: yield* Scope.make(), restarts: [] };
            yield* start(session);
          }
        }),
      ),
    );

    const start = (owner: Session): Effect.Effect<void> =>
      Effect.gen(function* () {
        // A delayed restart may get here after the session has changed or ended.
        if (live || !isCurrent(owner)) return;
        const scope = yield* Scope.fork(owner.scope);
        const created = yield* Effect.exit(Effect.try({ try: create, catch: (error) => error }));
        if (Exit.isFailure(created)) {
          log("Couldn't create the audio window", Cause.squash(created.cause));
          yield* Scope.close(scope, Exit.void);
          return yield* scheduleRestart(owner);
        }
        const { window, load } = created.value;
        const entry: Live = { session: owner, window, scope, queue: [], ready: false, lost: false };
        const listeners = watch(entry);
        // Set before the load is forked, because lost ignores an entry that isn't live. The load
        // runs apart, so the lock isn't held until the page has loaded.
        live = entry;
        yield* Scope.addFinalizer(scope, release(entry, listeners));
        yield* Effect.forkIn(
          Effect.catch(load, (error) => Effect.sync(() => lost(entry, "Audio renderer failed to load", error))),
          scope,
        );
      });

    function watch(entry: Live): Off[] {
      const { window } = entry;
      return [
        window.page.on("process-gone", (reason) => lost(entry, `Audio renderer exited (${reason})`)),
        window.page.on("load-failed", (code, description) => {
          if (code !== ABORTED_LOAD) lost(entry, `Audio renderer failed to load (${code} ${description})`);
        }),
        window.page.on("bridge-failed", (error) => lost(entry, "The audio bridge script failed", error)),
        window.on("closed", () => {
          closing.delete(window);
          lost(entry, "Audio window closed");
        }),
      ];
    }

    // One failure can raise several events, and destroying the window may raise "closed" as well.
    // Only the first gets past this check, since detach clears live before the window is
    // destroyed.
    function lost(entry: Live, reason: string, error?: unknown): void {
      if (live !== entry) return;
      log(reason, error);
      entry.lost = true;
      detach(entry);
      if (!entry.window.destroyed()) entry.window.destroy();
      tasks(Effect.andThen(Scope.close(entry.scope, Exit.void), scheduleRestart(entry.session)));
    }

    // Does nothing the second time, so release can call it again. Queued requests get an error
    // answer; other queued packets are dropped.
    function detach(entry: Live): void {
      if (live !== entry) return;
      live = undefined;
      for (const packet of entry.queue.splice(0)) reject(packet);
      publish(voiceDisconnectedEvent());
    }

    /** Only requests have someone waiting. */
    function reject(packet: VoicePacket): void {
      if (packet.kind === "request") publish(voiceErrorResponse(packet.id!, UNAVAILABLE));
    }

    function deliver({ window }: Live, packet: VoicePacket): void {
      if (window.destroyed() || window.page.gone()) reject(packet);
      else window.page.send(IPC.voiceMessage.name, packet);
    }

    const scheduleRestart = (owner: Session): Effect.Effect<void> =>
      Effect.gen(function* () {
        if (!isCurrent(owner)) return;
        const now = yield* Clock.currentTimeMillis;
        // With restarts at 0 and 5000 and now at 20 000, both count and the delay is 10 000. At 60
        // 000 the first has aged out, one is left and the delay is 3000.
        owner.restarts = owner.restarts.filter((time) => now - time < RESTART_WINDOW_MS);
        const delay = RESTART_DELAYS_MS[owner.restarts.length];
        if (delay === undefined) return log("Audio renderer keeps failing; waiting for the next session change.");
        owner.restarts.push(now);
        // The sleep is outside the lock, so it doesn't hold up a session change, and closing the
        // owner's scope cancels the wait.
        yield* Effect.forkIn(Effect.andThen(Effect.sleep(delay), lock.withPermit(start(owner))), owner.scope);
      });

    const release = (entry: Live, listeners: Off[]) =>
      Effect.gen(function* () {
        const { window } = entry;
        if (!entry.lost && !window.destroyed()) {
          // While in this set the window may still acknowledge its shutdown, though detach has
          // already cut it off from voice packets.
          closing.add(window);
          detach(entry);
          yield* shutDown(window);
          closing.delete(window);
        }
        detach(entry);
        for (const off of listeners) off();
        if (!window.destroyed()) window.destroy();
      });

    /** Lets the page hang up and close its devices first. */
    const shutDown = (window: Window) =>
      Effect.gen(function* () {
        if (window.destroyed() || window.page.gone()) return;
        const id = randomUUID();
        const outcome = yield* Deferred.make<"done" | "late">();
        // A Deferred completes once, so the first of acknowledgement, page end and time-out
        // decides and later calls change nothing.
        const end = (result: "done" | "late") => void Deferred.doneUnsafe(outcome, Effect.succeed(result));
        const done = () => end("done");
        const listeners = [window.page.on("destroyed", done), window.page.on("process-gone", done)];
        // Registered before the message goes out, so that a quick answer finds it.
        acknowledgements.set(id, done);
        window.page.send(IPC.audioShutdown.name, id);
        // A release can't be interrupted, so a time-out around the waiting would itself have to wait.
        tasks(
          Effect.andThen(
            Effect.sleep(SHUTDOWN_TIMEOUT_MS),
            Effect.sync(() => end("late")),
          ),
        );
        if ((yield* Deferred.await(outcome)) === "late") log("Audio renderer didn't acknowledge shutdown in time.");
        acknowledgements.delete(id);
        for (const off of listeners) off();
      });

    return {
      switchSession: (key) =>
        Effect.suspend(() => {
          // Even with nothing to change, the caller waits for the lock and so for a swap that is
          // under way.
          if (closed || key === desired) return lock.withPermit(Effect.void);
          desired = key;
          return reconcile;
        }),
      fromApp: (packet) => {
        if (live?.ready) deliver(live, packet);
        else if (live && live.queue.length < MAX_QUEUE) live.queue.push(packet);
        else reject(packet);
      },
      // Packets from a window that has been replaced or is closing are dropped.
      fromAudio: (window, packet) => {
        if (live?.window === window) publish(packet);
      },
      markReady: (window) => {
        if (!live || live.window !== window || live.ready) return;
        live.ready = true;
        for (const packet of live.queue.splice(0)) deliver(live, packet);
      },
      acknowledgeShutdown: (window, id) => {
        if (typeof id === "string" && closing.has(window)) acknowledgements.get(id)?.();
      },
      closingWindow: (page) => [...closing].find((window) => window.page === page),
      window: () => (live?.window.destroyed() ? undefined : live?.window),
    };
  });
