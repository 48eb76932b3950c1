import { Clock, Effect, type Scope } from "effect";
import { IPC, type Push } from "../channels";
import type { Log } from "../log";
import { encodeDesktopConfig } from "../preload/config";
import type { CallState, DesktopConfig, LiveCall } from "../preload/desktop-types";
import { pageUrl } from "../roles";
import { makeTasks, native } from "../scope";
import type { Page, Rect, Shell, Window } from "../shell/port";
import { isRecord } from "../validation/record";
import { guardNavigation } from "../windows/guard-navigation";
import { freeSlot, placement } from "./call-placement";
import { snapshotCalls, type VoicePacket } from "./voice-packets";

/** The only commands that a call window may send to the voice runtime, and only for its own call. */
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
  /**
   * Whether the member is talking. A call that only rings doesn't count: it can be answered elsewhere or leave a
   * message.
   */
  isOnCall: () => boolean;
  show: () => void;
  /** False when there is no live window for the id. */
  showCall: (callId: string) => boolean;
  clear: () => void;
}

interface CallWindowsOptions {
  shell: Shell;
  config: DesktopConfig;
  log: Log;
}

/** Each live call floats above other programs in a small window of its own. */
export const makeCallWindows = (options: CallWindowsOptions): Effect.Effect<CallWindows, never, Scope.Scope> =>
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
    const tasks = yield* makeTasks(options.log);

    const live = () => [...entries.values()].filter(({ window }) => !window.destroyed());
    const owner = (page: Page) => live().find(({ window }) => window.page === page);

    function clear(): void {
      for (const id of [...entries.keys()]) remove(id);
    }

    function remove(id: string): void {
      const entry = entries.get(id);
      // Removed from the registry first, because a window whose call is known refuses to close.
      entries.delete(id);
      if (entry && !entry.window.destroyed()) entry.window.destroy();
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
        } else add(state);
      }
    }

    function add(state: CallState): void {
      const { id } = state.call;
      const slot = freeSlot([...entries.values()].map((entry) => entry.slot));
      const window = openCallWindow(options, placement(options.shell.workArea(), slot));
      entries.set(id, { state, window, slot });
      const isCurrent = () => entries.get(id)?.window === window;
      window.on("close-request", (refuse) => {
        if (closed || !isCurrent()) return;
        refuse();
        window.hide();
      });
      const drop = () => (isCurrent() ? remove(id) : window.destroyed() || window.destroy());
      window.page.on("process-gone", drop);
      const failed = (error: unknown) => {
        if (!isCurrent()) return;
        options.log("Couldn't open the call window", error);
        drop();
      };
      const load = native(() => window.page.load(pageUrl(options.shell.pages, "call")));
      tasks(Effect.catch(load, (error) => Effect.sync(() => failed(error))));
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
      allows: (page, packet) => isCommandFor(owner(page)?.state.call.id, packet),
      stateFor: (page) => owner(page)?.state ?? null,
      contents: () => live().map(({ window }) => window.page),
      isOnCall: () =>
        [...entries.values()].some(({ state: { call } }) => call.direction === "outbound" || call.status !== "ringing"),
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

/** Shows the window once it is painted, without taking the focus from what the member is typing. */
function openCallWindow({ shell, config }: CallWindowsOptions, bounds: Rect): Window {
  const window = shell.open({ kind: "call", title: "Velto Call", bounds, args: [encodeDesktopConfig(config)] });
  guardNavigation(window.page, shell.pages, "call");
  window.on("ready", () => {
    if (!window.destroyed()) window.showInactive();
  });
  return window;
}

function sendTo<Payload>(window: Window, channel: Push<Payload>, payload: Payload): void {
  if (!window.destroyed() && !window.page.gone()) window.page.send(channel.name, payload);
}

function isCommandFor(callId: string | undefined, { kind, body }: VoicePacket): boolean {
  return (
    callId !== undefined &&
    kind === "request" &&
    isRecord(body) &&
    body.id === callId &&
    OWN_COMMANDS.includes(body.type as string)
  );
}
