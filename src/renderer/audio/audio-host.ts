import { VoiceCommand, type VoiceEvent, type WireResult } from "@velto/voice/bridge/protocol";
import { createRpc, desktopTransport, type VoiceBridge } from "@velto/voice/bridge/rpc";
import { encodeIssue, encodeResult, encodeSnapshot, isSameIssue } from "@velto/voice/bridge/wire";
import { INTERRUPTED, SUCCESS, type VoiceActionResult } from "@velto/voice/client/action-result";
import type { VoiceClient } from "@velto/voice/client/voice-client";
import type { VoiceIssue } from "@velto/voice/state/errors";
import { initialVoiceSnapshot } from "@velto/voice/state/snapshot";
import { Schema } from "effect";
import { makeHandOff } from "./hand-off";

const LEVELS_MS = 100;
const END_PATIENCE_MS = 1000;

interface AudioBridge extends VoiceBridge {
  readonly enableMicrophoneAccess: () => Promise<unknown>;
  readonly onShutdown: (handler: () => unknown) => unknown;
}

type Command<Type extends VoiceCommand["type"]> = Extract<VoiceCommand, { type: Type }>;

const decode = Schema.decodeUnknownPromise(VoiceCommand);

/** Runs the one voice runtime of this computer. The other pages reach it by requests only. */
export function createAudioHost(bridge: AudioBridge, createClient: () => VoiceClient) {
  const handOff = makeHandOff();
  let serving: { readonly client: VoiceClient; readonly off: () => void } | undefined;

  const rpc = createRpc(desktopTransport(bridge), { onRequest: async (body) => answer(await decode(body)) });
  const emit = (event: VoiceEvent) => rpc.emit(event);

  let told: VoiceIssue | null = null;
  function publish({ getSnapshot }: VoiceClient): void {
    const { latestIssue } = getSnapshot();
    const snapshot = encodeSnapshot(getSnapshot());
    // The same issue is reported again only if it was gone in between.
    const isRepeated =
      latestIssue !== null && latestIssue !== told && isSameIssue(snapshot.latestIssue, encodeIssue(told));
    if (isRepeated) emit({ type: "snapshot", snapshot: { ...snapshot, latestIssue: null } });
    emit({ type: "snapshot", snapshot });
    told = latestIssue;
  }

  /** The last snapshot that was sent to the pages. Between calls it doesn't change for hours. */
  let heard = "";
  const meter = setInterval(() => {
    if (!serving) return;
    const { client } = serving;
    const calls = Object.keys(client.getSnapshot().calls);
    const outputs = Object.fromEntries(calls.map((id) => [id, client.getCallOutputLevel(id)]));
    const levels = { type: "levels", input: client.inputLevel.current, outputs } as const;
    const news = JSON.stringify(levels);
    if (news !== heard) emit(levels);
    heard = news;
  }, LEVELS_MS);

  function attach(): VoiceActionResult {
    if (!serving) {
      const client = createClient();
      const follow = () => {
        handOff.compare(client.getSnapshot().calls);
        publish(client);
      };
      serving = { client, off: client.subscribe(follow) };
      client.start();
    }
    publish(serving.client);
    heard = "";
    return SUCCESS;
  }

  async function detach(): Promise<VoiceActionResult> {
    const former = serving;
    serving = undefined;
    former?.off();
    handOff.failAll("Voice session ended.");
    // Otherwise the windows of its calls wouldn't learn that these have ended.
    if (former) emit({ type: "snapshot", snapshot: encodeSnapshot(initialVoiceSnapshot) });
    await former?.client.dispose();
    return SUCCESS;
  }

  async function answer(command: VoiceCommand): Promise<WireResult> {
    if (command.type === "attach") return encodeResult(attach());
    if (command.type === "detach") return encodeResult(await detach());
    return encodeResult(serving ? await run(serving.client, command) : INTERRUPTED);
  }

  async function startCall({ actions }: VoiceClient, { args }: Command<"startCall">): Promise<VoiceActionResult> {
    const create = handOff.expect(args.id);
    const result = await actions.startCall(args, create);
    if (result.status !== "success") handOff.fail(args.id, "Unable to start call.");
    return result;
  }

  async function run(
    client: VoiceClient,
    command: Exclude<VoiceCommand, Command<"attach" | "detach">>,
  ): Promise<VoiceActionResult> {
    const { actions } = client;
    switch (command.type) {
      case "startCall":
        return startCall(client, command);
      case "connectCall":
        handOff.deliver(command.id, command.voiceCallId);
        return SUCCESS;
      case "failCall":
        // The call then ends with this reason. If it were hung up at once, it would look as if the member had ended it.
        if (handOff.fail(command.id, command.message)) await gone(client, command.id);
        return actions.hangup(command.id);
      case "placeCall":
        return actions.placeCall(command.args);
      case "setMuted":
        return actions.setMuted(command.id, command.muted);
      case "sendDigits":
        return actions.sendDigits(command.id, command.digits);
      case "accept":
      case "reject":
      case "hangup":
        return actions[command.type](command.id);
      case "setActiveCall":
        return actions.setActiveCall(command.id);
      case "selectInputDevice":
      case "selectOutputDevice":
        return actions[command.type](command.deviceId);
      case "recoverMicrophone":
        await bridge.enableMicrophoneAccess();
        return actions.recoverMicrophone();
      case "recoverReceiver":
      case "refreshInputDevices":
      case "runPreflight":
      case "cancelPreflight":
      case "clearIssue":
        return actions[command.type]();
      default:
        return command satisfies never;
    }
  }

  const shutdown = async () => {
    clearInterval(meter);
    await detach();
    rpc.close();
  };
  bridge.onShutdown(shutdown);
  return { shutdown };
}

/** Completes when the call has left the snapshot, or when that takes too long. */
const gone = (client: VoiceClient, id: string) =>
  new Promise<void>((resolve) => {
    const finish = () => {
      off();
      clearTimeout(patience);
      resolve();
    };
    const check = () => {
      if (!(id in client.getSnapshot().calls)) finish();
    };
    const off = client.subscribe(check);
    const patience = setTimeout(finish, END_PATIENCE_MS);
    check();
  });
