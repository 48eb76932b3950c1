import { Clock, Effect, type Scope } from "effect";
import { IPC, type Push } from "./channels";
import type { Log } from "./log";
import { encodeDesktopConfig } from "./preload/config";
import type { CallState, DesktopConfig, LiveCall } from "./preload/desktop-types";
import { pageUrl } from "./roles";
import { makeTasks, native } from "./scope";
import type { Page, Rect, Shell, Window } from "./shell/port";
import { isRecord } from "./validation/record";
import { snapshotCalls, type VoicePacket } from "./voice-packets";
import { guardNavigation } from "./windows";

const WIDTH = 420;
const HEIGHT = 96;
const GAP = 16;
const STEP = HEIGHT + GAP;

/** All that a call window may ask of the voice runtime, and only for its own call. */
const OWN_COMMANDS = ["accept", "reject", "hangup", "setMuted", "setActiveCall", "sendDigits"];

interface Entry {
  state: CallState;
  window: Window;
  slot: number;
}

export interface CallWindows {
  /** Takes every packet that comes from the audio page. */
  receive: (packet: VoicePacket) => void;
  allows: (page: Page, packet: VoicePacket) => boolean;
  stateFor: (page: Page) => CallState | null;
  contents: () => Page[];
  show: () => void;
  /** False when there is no live window for the id. */
  showCall: (callId: string) => boolean;
  clear: () => void;
}

export interface CallWindowsOptions {
  shell: Shell;
  config: DesktopConfig;
  log: Log;
}

/** Each live call floats above other programs in a small window of its own. */
export const makeCallWindows = ({
  shell,
  config,
  log,
}: CallWindowsOptions): Effect.Effect<CallWindows, never, Scope.Scope> =>
  Effect.gen(function* () {
    const clock = yield* Clock.Clock;
    const entries = new Map<string, Entry>();
    let closed = false;
    yield* Effect.addFinalizer(() =>
      Effect.sync(() => {
        closed = true;
        clear();
      }),
    );
    const tasks = yield* makeTasks(log);

    const live = () => [...entries.values()].filter(({ window }) => !window.destroyed());
    const owner = (page: Page) => live().find(({ window }) => window.page === page);

    function clear(): void {
      for (const id of [...entries.keys()]) remove(id);
    }

    function remove(id: string): void {
      const entry = entries.get(id);
      // First out of the registry: a window whose call is known refuses to close.
      entries.delete(id);
      if (entry && !entry.window.destroyed()) entry.window.destroy();
    }

    function sendTo<Payload>(window: Window, channel: Push<Payload>, payload: Payload): void {
      if (!window.destroyed() && !window.page.gone()) window.page.send(channel.name, payload);
    }

    function update(calls: LiveCall[]): void {
      const ids = new Set(calls.map(({ id }) => id));
      for (const id of [...entries.keys()]) if (!ids.has(id)) remove(id);
      for (const call of calls) {
        const entry = entries.get(call.id);
        const startedAt = entry?.state.startedAt ?? (call.status === "open" ? clock.currentTimeMillisUnsafe() : null);
        const state = { call, startedAt };
        if (entry) {
          entry.state = state;
          sendTo(entry.window, IPC.callStateChanged, state);
        } else create(state);
      }
    }

    function create(state: CallState): void {
      const { id } = state.call;
      const slot = freeSlot([...entries.values()].map((entry) => entry.slot));
      const window = shell.open({
        kind: "call",
        title: "Velto Call",
        bounds: placement(shell.workArea(), slot),
        args: [encodeDesktopConfig(config)],
      });
      entries.set(id, { state, window, slot });
      const isCurrent = () => entries.get(id)?.window === window;
      const drop = () => (isCurrent() ? remove(id) : window.destroyed() || window.destroy());

      guardNavigation(window.page, shell.pages, "call");
      window.on("ready", () => {
        if (!window.destroyed()) window.showInactive();
      });
      window.on("close-request", (refuse) => {
        if (closed || !isCurrent()) return;
        refuse();
        window.hide();
      });
      window.page.on("process-gone", drop);
      tasks(
        Effect.catch(
          native(() => window.page.load(pageUrl(shell.pages, "call"))),
          (error) =>
            Effect.sync(() => {
              if (!isCurrent()) return;
              log("Couldn't open the call window", error);
              drop();
            }),
        ),
      );
    }

    return {
      receive: (packet) => {
        if (closed) return;
        if (packet.kind === "response") {
          for (const { window } of live()) sendTo(window, IPC.voiceMessage, packet);
          return;
        }
        const calls = snapshotCalls(packet);
        if (calls) update(calls);
        else if (packet.kind === "event" && isRecord(packet.body) && packet.body.type === "disconnected") clear();
      },
      allows: (page, { kind, body }) =>
        kind === "request" &&
        isRecord(body) &&
        OWN_COMMANDS.includes(body.type as string) &&
        body.id !== undefined &&
        body.id === owner(page)?.state.call.id,
      stateFor: (page) => owner(page)?.state ?? null,
      contents: () => live().map(({ window }) => window.page),
      show: () => {
        for (const { window } of live()) window.showInactive();
      },
      showCall: (callId) => {
        const window = entries.get(callId)?.window;
        if (!window || window.destroyed()) return false;
        window.show();
        window.focus();
        return true;
      },
      clear,
    };
  });

/** The smallest slot that no window stands in: a new call must not cover an old one. */
export function freeSlot(taken: readonly number[]): number {
  let slot = 0;
  while (taken.includes(slot)) slot += 1;
  return slot;
}

/** From the top right corner downwards, beginning again when the screen is full. */
export function placement(area: Rect, slot: number): Rect {
  return {
    x: area.x + Math.max(0, area.width - WIDTH - GAP),
    y: area.y + GAP + ((slot * STEP) % Math.max(STEP, area.height - HEIGHT)),
    width: WIDTH,
    height: HEIGHT,
  };
}
