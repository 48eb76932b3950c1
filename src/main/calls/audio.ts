import { Effect, Exit, Scope, Semaphore } from "effect";
import { IPC } from "../channels";
import { makeLastWord } from "../last-word";
import type { Log } from "../log";
import { makeTasks } from "../scope";
import type { Page, Window } from "../shell/port";
import type { AudioWindow } from "../windows/windows";
import { refusePacket, type Publish } from "./audio-line";
import { type AudioSession, makeAudioSession } from "./audio-session";
import type { VoicePacket } from "./voice-packets";

interface AudioOptions {
  create: () => AudioWindow;
  publish: Publish;
  log: Log;
}

export interface Audio {
  /** Completes when the window of the old key is gone and that of the new one exists. */
  switchSession: (key: string | null) => Effect.Effect<void>;
  fromApp: (packet: VoicePacket) => void;
  fromAudio: (window: Window, packet: VoicePacket) => void;
  /** The audio page has started to listen. */
  markReady: (window: Window) => void;
  acknowledgeShutdown: (window: Window, id: unknown) => void;
  closingWindow: (page: Page) => Window | undefined;
  window: () => Window | undefined;
}

interface Current extends AudioSession {
  readonly key: string;
  readonly scope: Scope.Closeable;
}

/** Owns the hidden window that holds the telephony device and the microphone: one for each signed-in session. */
export const makeAudio = ({ create, publish, log }: AudioOptions): Effect.Effect<Audio, never, Scope.Scope> =>
  Effect.gen(function* () {
    const lock = Semaphore.makeUnsafe(1);
    let desired: string | null = null;
    let current: Current | undefined;
    let closed = false;

    const tasks = yield* makeTasks(log);
    const shutdown = makeLastWord({
      log,
      tasks,
      ask: IPC.audioShutdown,
      patience: 4000,
      missing: "Audio renderer didn't acknowledge shutdown in time.",
    });
    yield* Effect.addFinalizer(() => {
      closed = true;
      desired = null;
      return reconcile;
    });

    function openSession(key: string, scope: Scope.Closeable): Current {
      const isCurrent = () => !closed && current === session && key === desired;
      const session: Current = {
        key,
        scope,
        ...makeAudioSession({ create, publish, log, tasks, shutdown, lock, scope, isCurrent }),
      };
      return session;
    }

    const reconcile = lock.withPermit(
      Effect.uninterruptible(
        Effect.gen(function* () {
          if (current && (closed || current.key !== desired)) {
            const old = current;
            current = undefined;
            yield* Scope.close(old.scope, Exit.void);
          }
          if (!current && desired !== null && !closed) {
            current = openSession(desired, yield* Scope.make());
            yield* current.start;
          }
        }),
      ),
    );

    const live = () => current?.live();
    return {
      switchSession: (key) =>
        Effect.suspend(() => {
          if (closed || key === desired) return lock.withPermit(Effect.void);
          desired = key;
          return reconcile;
        }),
      fromApp: (packet) => {
        const line = live()?.line;
        if (line) line.send(packet);
        else refusePacket(packet, publish);
      },
      fromAudio: (window, packet) => {
        if (live()?.window === window) publish(packet);
      },
      markReady: (window) => {
        if (live()?.window === window) live()?.line.open();
      },
      acknowledgeShutdown: shutdown.acknowledge,
      closingWindow: shutdown.closingWindow,
      window: () => (live()?.window.destroyed() ? undefined : live()?.window),
    };
  });
