/*
 * Presents one voice client whose work is done either by a runtime in another page, reached over a
 * port, or by a client started here. Starting it begins a selection: a port wins, and a local
 * client is made only if none is found and no remote runtime was used before. Snapshots of the
 * serving runtime go to one set of listeners, and actions are delegated to it when they are
 * called. When a runtime announces itself, the selection is repeated, but not while a local call
 * or test is running. After disposal, actions return INTERRUPTED.
 */
import { Cause } from "effect";
import { INTERRUPTED, SUCCESS, type VoiceActionResult } from "../client/action-result";
import type { VoiceActions, VoiceClient } from "../client/voice-client";
import { VoiceInputError, type VoiceIssue } from "../state/errors";
import { initialVoiceSnapshot, type VoiceSnapshot } from "../state/snapshot";
import { type ConnectRuntime, discoverExtension, isFromOwnPage } from "./discover-extension";
import { isAvailableMessage } from "./protocol";
import { connectRemoteRuntime, type RemoteRuntime } from "./remote-runtime";
import { closeMessagePort } from "./rpc";

const DISCONNECTED = "The voice extension disconnected. Reconnect voice to try again.";
/** After a crash the program opens the audio page again within ten seconds. */
const RETURN_PATIENCE_MS = 15_000;

export interface ExtensionClientOptions {
  readonly connect?: ConnectRuntime;
}

/**
 * A voice client whose runtime may live in another page. It looks for that runtime first and starts its own only if
 * there is none: with two runtimes each call would ring twice.
 */
export function createExtensionAwareVoiceClient(
  sessionKey: string,
  { connect = discoverExtension }: ExtensionClientOptions = {},
): VoiceClient {
  const listeners = new Set<() => void>();
  const lifetime = new AbortController();
  let snapshot = initialVoiceSnapshot;
  let stopWatching: (() => void) | undefined;
  let disposal: Promise<void> | undefined;

  let local: { readonly client: VoiceClient; readonly off: () => void } | undefined;
  let remote: RemoteRuntime | undefined;
  // Once true, a search without result no longer starts a local client; the page waits for the
  // remote runtime to return.
  let hasUsedRemote = false;
  let retiring: Promise<void> | undefined;
  let selecting: Promise<void> | undefined;
  // A selection was put off or must be repeated. It is looked at when a selection ends and at each
  // local snapshot.
  let isSelectionOwed = false;

  let recovering: Promise<VoiceActionResult> | undefined;
  let returnTimer: ReturnType<typeof setTimeout> | undefined;

  function publish(next: VoiceSnapshot): void {
    snapshot = next;
    for (const listener of listeners) listener();
  }

  // Puts the receiver into its error state as well, which lets recover act; refuse only adds an
  // issue and leaves the receiver as it was.
  function fail(message: string): VoiceActionResult {
    const issue: VoiceIssue = { kind: "unexpected", cause: Cause.fail(new Error(message)) };
    publish({ ...snapshot, latestIssue: issue, receiver: "error", receiverIssue: issue });
    return { status: "failure", issue };
  }

  function refuse(message: string): VoiceActionResult {
    const issue: VoiceIssue = { kind: "expected", error: new VoiceInputError({ message }) };
    publish({ ...snapshot, latestIssue: issue });
    return { status: "failure", issue };
  }

  /** A live call or test is never moved to another runtime. */
  function isLocalBusy(): boolean {
    const now = local?.client.getSnapshot();
    return now !== undefined && (Object.keys(now.calls).length > 0 || now.preflight === "running");
  }

  // Callers during a running selection share its promise. If the flag is still set when that
  // selection ends and no local call is live, one more follows; the flag is computed anew at its
  // start, so this doesn't loop.
  function selectRuntime(): Promise<void> {
    if (!stopWatching || disposal || remote) return Promise.resolve();
    if (selecting) return selecting;
    isSelectionOwed = isLocalBusy();
    if (isSelectionOwed) return Promise.resolve();
    selecting = choose()
      .catch(() => {
        if (!disposal) fail("Unable to connect voice. Reconnect to try again.");
      })
      .finally(() => {
        selecting = undefined;
        if (isSelectionOwed && !isLocalBusy()) void selectRuntime();
      });
    return selecting;
  }

  async function choose(): Promise<void> {
    const port = await connect(lifetime.signal);
    if (!port) {
      if (!disposal && !local && !hasUsedRemote) await startLocal();
      return;
    }
    // A local call may have begun during the search. The port is then closed, and the selection
    // stays owed until follow sees the call end.
    isSelectionOwed = isLocalBusy();
    if (disposal || isSelectionOwed) return closeMessagePort(port);
    retireLocal();
    publish({ ...initialVoiceSnapshot, receiver: "starting" });
    // The local client must finish its disposal before the remote runtime is attached, or both
    // could ring. This page may be disposed during the wait, so that is checked again before the
    // port is used.
    await retiring;
    if (disposal) return closeMessagePort(port);
    hasUsedRemote = true;
    remote = connectRemoteRuntime({
      port,
      sessionKey,
      fail,
      refuse,
      onSnapshot: (next) => {
        // A snapshot shows that the runtime is serving, so the wait begun by awaitReturn is over.
        clearTimeout(returnTimer);
        publish(next);
      },
      onAbsent: awaitReturn,
      onLost: (isPageGone) => {
        remote = undefined;
        // Calls end with the audio page, which reports when it is back. A page that was only slow still holds its
        // calls, with an open microphone: the member must be able to reach them again.
        if (!isPageGone) return void selectRuntime();
        if (Object.keys(snapshot.calls).length === 0) return awaitReturn();
        // The calls are taken out without publishing, because fail publishes right after:
        // listeners see the loss and the error in one update.
        snapshot = { ...snapshot, activeCallId: null, calls: {}, devices: {} };
        fail(DISCONNECTED);
      },
    });
    await remote.attach();
  }

  /** No call is lost here, and the next audio page is usually ready before the member notices. */
  function awaitReturn(): void {
    publish({ ...snapshot, devices: {}, receiver: "starting", receiverIssue: null });
    clearTimeout(returnTimer);
    returnTimer = setTimeout(() => {
      if (!disposal) fail(DISCONNECTED);
    }, RETURN_PATIENCE_MS);
  }

  async function startLocal(): Promise<void> {
    const { createVoiceClient } = await import("../client/voice-client");
    if (disposal) return;
    const client = createVoiceClient();
    const follow = () => {
      publish(client.getSnapshot());
      if (isSelectionOwed && !isLocalBusy()) void selectRuntime();
    };
    // Subscribed before the start, so that a snapshot published while starting is passed on too.
    local = { client, off: client.subscribe(follow) };
    client.start();
  }

  function retireLocal(): void {
    local?.off();
    // Without a local client the promise of an earlier disposal is kept, so that choose and end
    // can still wait for it.
    retiring = local?.client.dispose() ?? retiring;
    local = undefined;
  }

  function recoverReceiver(): Promise<VoiceActionResult> {
    return (recovering ??= recover().finally(() => (recovering = undefined)));
  }

  // Selection comes first, since it may itself bring a runtime. Only if the receiver is then
  // neither ready nor starting is the serving runtime asked to recover.
  async function recover(): Promise<VoiceActionResult> {
    if (disposal || !stopWatching) return INTERRUPTED;
    await selectRuntime();
    if (disposal) return INTERRUPTED;
    if (snapshot.receiver === "ready" || snapshot.receiver === "starting") return SUCCESS;
    return serving()?.recoverReceiver() ?? INTERRUPTED;
  }

  function start(): void {
    if (stopWatching || disposal) return;
    const hear = (event: MessageEvent) => {
      if (!isFromOwnPage(event) || !isAvailableMessage(event.data)) return;
      // The last attempt may have come between the end of one audio page and the start of the next.
      if (remote) return void remote.renew();
      // Matters when a selection is already running: its search may have come too early, and if it
      // finds no port it is repeated.
      isSelectionOwed = true;
      void selectRuntime();
    };
    window.addEventListener("message", hear);
    stopWatching = () => window.removeEventListener("message", hear);
    publish({ ...snapshot, receiver: "starting" });
    void selectRuntime();
  }

  // The abort makes a pending search give up. Detaching comes before any wait, so its request
  // leaves at once. Listeners hear the initial snapshot one last time before they are removed.
  async function end(): Promise<void> {
    lifetime.abort();
    stopWatching?.();
    clearTimeout(returnTimer);
    await remote?.detach();
    retireLocal();
    await retiring;
    snapshot = initialVoiceSnapshot;
    for (const listener of listeners) listener();
    listeners.clear();
  }

  // Read at each action, so a function that a caller has stored reaches whichever runtime serves
  // at that moment.
  const serving = () => (disposal ? undefined : (local?.client.actions ?? remote?.actions));
  const delegate = <Name extends keyof VoiceActions>(name: Name) =>
    (async (...values: unknown[]) => {
      const act = serving()?.[name] as ((...all: unknown[]) => Promise<VoiceActionResult>) | undefined;
      return act ? act(...values) : INTERRUPTED;
    }) as VoiceActions[Name];

  return {
    actions: {
      accept: delegate("accept"),
      cancelPreflight: delegate("cancelPreflight"),
      clearIssue: delegate("clearIssue"),
      hangup: delegate("hangup"),
      placeCall: delegate("placeCall"),
      recoverMicrophone: delegate("recoverMicrophone"),
      recoverReceiver,
      refreshInputDevices: delegate("refreshInputDevices"),
      reject: delegate("reject"),
      runPreflight: delegate("runPreflight"),
      selectInputDevice: delegate("selectInputDevice"),
      selectOutputDevice: delegate("selectOutputDevice"),
      sendDigits: delegate("sendDigits"),
      setActiveCall: delegate("setActiveCall"),
      setMuted: delegate("setMuted"),
      startCall: delegate("startCall"),
    },
    start,
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getSnapshot: () => snapshot,
    getServerSnapshot: () => initialVoiceSnapshot,
    inputLevel: {
      get current() {
        if (disposal) return 0;
        return local?.client.inputLevel.current ?? remote?.levels().input ?? 0;
      },
    },
    getCallOutputLevel: (id) => {
      if (disposal) return 0;
      return local?.client.getCallOutputLevel(id) ?? remote?.levels().outputs[id] ?? 0;
    },
    // Repeated calls share one promise. It is set as soon as end reaches its first wait, and from
    // then on the other functions see the client as disposed.
    dispose: () => (disposal ??= end()),
  };
}
