/*
 * Drives a voice runtime in another page through a port. Actions become commands, and their
 * replies are decoded into results; snapshots come back as events and are handed on, while levels
 * are only stored until someone reads them. Starting a call has a second half here, because this
 * page creates the call's record and then reports it to the runtime. After attach, a heartbeat
 * repeats the request and closes the connection if no answer comes. Once ended, by loss or by
 * detach, the connection can't be revived and forwarded commands return INTERRUPTED.
 */
import { RuleError } from "@velto/utils/rule-error";
import { Schema } from "effect";
import { INTERRUPTED, type VoiceActionResult } from "../client/action-result";
import type { CreateCall, VoiceActions } from "../client/voice-client";
import { Digits, INPUT_REFUSALS, PlaceCallArgs, StartCallArgs, type VoiceCallId } from "../state/call-schemas";
import { initialVoiceSnapshot, type VoiceSnapshot } from "../state/snapshot";
import { pendingCalls } from "./pending-calls";
import { isDisconnectedEvent, type VoiceCommand, VoiceEvent, WireResult } from "./protocol";
import { createRpc, messagePortTransport, type Rpc } from "./rpc";
import { decodeResult, decodeSnapshot } from "./wire";

const HEARTBEAT_MS = 20_000;
const HEARTBEAT_PATIENCE_MS = 5000;
const DETACH_PATIENCE_MS = 1000;

/**
 * Throws on an unknown shape, which forward reports like a missing answer. The guards below return
 * false instead.
 */
const toResult = Schema.decodeUnknownSync(WireResult);
const isVoiceEvent = Schema.is(VoiceEvent);
const isPlaceCall = Schema.is(PlaceCallArgs);
const isStartCall = Schema.is(StartCallArgs);
const isDigits = Schema.is(Digits);

export interface RemoteRuntimeOptions {
  readonly port: MessagePort;
  readonly sessionKey: string;
  readonly onSnapshot: (snapshot: VoiceSnapshot) => void;
  /** The connection was lost without this page closing it. If the audio page is gone, so are its calls. */
  readonly onLost: (isPageGone: boolean) => void;
  /**
   * The runtime didn't answer the request to serve this page. At the start the audio page may load later than this one.
   */
  readonly onAbsent: () => void;
  /** Adds an issue: the runtime didn't answer. */
  readonly fail: (message: string) => VoiceActionResult;
  /** Adds an issue: a call's details aren't valid. */
  readonly refuse: (message: string) => VoiceActionResult;
}

export interface RemoteRuntime {
  readonly actions: VoiceActions;
  readonly levels: () => { readonly input: number; readonly outputs: Readonly<Record<string, number>> };
  /** Asks the runtime to serve this page. */
  readonly attach: () => Promise<void>;
  /** Asks again after a new audio page has replaced the one that was asked. */
  readonly renew: () => Promise<unknown>;
  /**
   * Ends the connection and its calls. The request is sent at once, because it must arrive before the next client's
   * "attach".
   */
  readonly detach: () => Promise<void>;
}

/** A voice runtime in another page, behind a port. */
export function connectRemoteRuntime(options: RemoteRuntimeOptions): RemoteRuntime {
  const { port, sessionKey, onSnapshot, onLost, onAbsent, fail, refuse } = options;
  /** Calls whose record this page is creating. Ending such a call aborts the creation. */
  const creations = pendingCalls<AbortController>((creation) => creation.abort());
  let levels = { input: 0, outputs: {} as Readonly<Record<string, number>> };
  let heartbeat: ReturnType<typeof setInterval> | undefined;
  // Never returns to false. Detaching sets it before closing, which is how onDisconnected tells a
  // wanted end from a loss.
  let isEnded = false;
  let isPageGone = false;
  let snapshot = initialVoiceSnapshot;

  const rpc: Rpc = createRpc(messagePortTransport(port), {
    onEvent: (body) => {
      if (isEnded) return;
      if (isDisconnectedEvent(body)) {
        // Set before the close, because the close leads to onDisconnected, which passes this value
        // to onLost.
        isPageGone = true;
        rpc.close();
      } else if (!isVoiceEvent(body)) return;
      else if (body.type === "levels") levels = body;
      else {
        // A call that was in an earlier snapshot and is missing now has ended, so the creation of
        // its record is aborted.
        creations.compare(body.snapshot.calls);
        snapshot = decodeSnapshot(body.snapshot, snapshot);
        onSnapshot(snapshot);
      }
    },
    onDisconnected: () => {
      // Read before end sets the flag; afterwards a loss would look like a wanted end.
      const isLost = !isEnded;
      end();
      if (isLost) onLost(isPageGone);
    },
  });

  function end(): void {
    isEnded = true;
    clearInterval(heartbeat);
    creations.dropAll();
  }

  // The flag is checked again after the wait, so an answer or error that arrives after the end
  // gives INTERRUPTED and adds no issue.
  async function forward(command: VoiceCommand): Promise<VoiceActionResult> {
    if (isEnded) return INTERRUPTED;
    try {
      const result = toResult(await rpc.request(command));
      return isEnded ? INTERRUPTED : decodeResult(result);
    } catch (error) {
      return isEnded ? INTERRUPTED : fail((error as Error).message || "The extension is unavailable.");
    }
  }

  // Registers the creation before asking the runtime, so that a hangup in the meantime can abort
  // it and a second start with the same id is refused. It resolves when the runtime has accepted
  // the call, without waiting for the record.
  async function startCall(args: StartCallArgs, create: CreateCall): Promise<VoiceActionResult> {
    const { id } = args;
    if (!isStartCall(args)) return refuse(INPUT_REFUSALS.startCall);
    if (creations.get(id)) return refuse("This call is already being handled.");
    const creation = new AbortController();
    const { signal } = creation;
    creations.add(id, creation);
    const started = await forward({ type: "startCall", args });
    if (started.status !== "success" || signal.aborted) {
      // Removed by identity: after a hangup the same id may already belong to a newer creation,
      // which must stay.
      creations.remove(id, creation);
      return signal.aborted ? INTERRUPTED : started;
    }
    // The call is shown already; its record follows.
    void connectCreated(id, create, signal).finally(() => creations.remove(id, creation));
    return started;
  }

  // The signal is checked after create as well, since create may finish despite the abort.
  // Failures go to the runtime as failCall, because it already shows the call.
  async function connectCreated(id: string, create: CreateCall, signal: AbortSignal): Promise<void> {
    try {
      const voiceCallId = (await create(signal)) as VoiceCallId;
      if (signal.aborted) return;
      const connected = await forward({ type: "connectCall", id, voiceCallId });
      if (connected.status === "failure") {
        await forward({ type: "failCall", id, message: "Unable to connect the call." });
      }
    } catch (error) {
      // Only a RuleError's own sentence is passed on; other errors get a general one.
      const message = error instanceof RuleError ? error.message : "Unable to create the call.";
      if (!signal.aborted) await forward({ type: "failCall", id, message });
    }
  }

  // Asks every 20 seconds and allows 5 for the answer. A runtime that falls silent just after the
  // beat at 20 seconds is asked again at 40 and given up at 45.
  function beat(): void {
    let isBeating = false;
    heartbeat = setInterval(() => {
      if (isBeating) return;
      isBeating = true;
      rpc
        .request({ type: "attach", sessionKey } satisfies VoiceCommand, HEARTBEAT_PATIENCE_MS)
        .catch(() => rpc.close())
        .finally(() => (isBeating = false));
    }, HEARTBEAT_MS);
  }

  // A failed request calls onAbsent and leaves the port open, so that a later audio page can still
  // be asked through it.
  const renew = () =>
    rpc.request({ type: "attach", sessionKey } satisfies VoiceCommand).catch(() => {
      if (!isEnded) onAbsent();
    });

  return {
    levels: () => levels,
    renew,
    attach: async () => {
      await renew();
      // If the connection ended during the request, an interval started now would never be
      // cleared.
      if (!isEnded) beat();
    },
    detach: async () => {
      // Comes first, so that the close below isn't reported as a loss. The request goes past
      // forward, which would refuse it from here on, and its failure is ignored after at most one
      // second.
      end();
      await rpc.request({ type: "detach" } satisfies VoiceCommand, DETACH_PATIENCE_MS).catch(() => undefined);
      rpc.close();
    },
    actions: {
      accept: (id) => forward({ type: "accept", id }),
      cancelPreflight: () => forward({ type: "cancelPreflight" }),
      clearIssue: () => forward({ type: "clearIssue" }),
      hangup: (id) => {
        // Aborted before the runtime is told, so no connectCall can follow the hangup.
        creations.drop(id);
        return forward({ type: "hangup", id });
      },
      // Invalid details are refused in this page and never cross the port.
      placeCall: async (args) =>
        isPlaceCall(args) ? forward({ type: "placeCall", args }) : refuse(INPUT_REFUSALS.placeCall),
      recoverMicrophone: () => forward({ type: "recoverMicrophone" }),
      recoverReceiver: () => forward({ type: "recoverReceiver" }),
      refreshInputDevices: () => forward({ type: "refreshInputDevices" }),
      reject: (id) => forward({ type: "reject", id }),
      runPreflight: () => forward({ type: "runPreflight" }),
      selectInputDevice: (deviceId) => forward({ type: "selectInputDevice", deviceId }),
      selectOutputDevice: (deviceId) => forward({ type: "selectOutputDevice", deviceId }),
      sendDigits: async (id, digits) =>
        isDigits(digits) ? forward({ type: "sendDigits", id, digits }) : refuse(INPUT_REFUSALS.digits),
      setActiveCall: (id) => forward({ type: "setActiveCall", id }),
      setMuted: (id, muted) => forward({ type: "setMuted", id, muted }),
      startCall,
    },
  };
}
