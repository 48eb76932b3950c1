/*
 * Assembles the voice services into one layer and wraps it in a managed runtime. Audio, tokens,
 * the SDK and transcription can be replaced through the options; the rest is fixed.
 */
import { Layer, ManagedRuntime } from "effect";
import { BrowserAudio } from "../audio/browser-audio";
import { Microphone } from "../audio/microphone";
import { Speakers } from "../audio/speakers";
import { TokenManager } from "../auth/token-manager";
import { CallsManager } from "../calls/calls-manager";
import { Devices } from "../devices/devices";
import { MainDevice } from "../devices/main-device";
import { VoiceSdk } from "../devices/voice-sdk";
import { Preflight } from "../services/preflight";
import { Voice } from "../services/voice";
import { VoiceState } from "../state/voice-state";
import type { CallTranscription } from "../transcription/call-transcription";

export interface VoiceRuntimeOptions {
  readonly audio?: Layer.Layer<BrowserAudio>;
  readonly tokens?: Layer.Layer<TokenManager>;
  readonly transcription?: Layer.Layer<CallTranscription>;
  /** False for a page that places calls but receives none. */
  readonly receiver?: boolean;
  readonly sdk?: Layer.Layer<VoiceSdk>;
}

/** The whole stack. A service is built after those it needs, and released before them. */
export const voiceLayer = ({
  audio = BrowserAudio.layer,
  tokens = TokenManager.layer,
  transcription,
  receiver = true,
  sdk = VoiceSdk.layer,
}: VoiceRuntimeOptions = {}): Layer.Layer<Voice> => {
  // Without a transcription layer an empty one takes its place and adds no service.
  const platform = Layer.mergeAll(audio, sdk, tokens, transcription ?? Layer.empty);
  // Read this list from the bottom up: each layer supplies those above it. A service moved below
  // one that it supplies would leave that need unmet. For instance, Devices uses Microphone,
  // Speakers and VoiceState, so it stands above all three.
  return Voice.layer.pipe(
    Layer.provide(Preflight.layer),
    Layer.provide(receiver ? MainDevice.layer : MainDevice.none),
    Layer.provideMerge(CallsManager.layer),
    Layer.provideMerge(Devices.layer),
    Layer.provideMerge(Microphone.layer),
    Layer.provideMerge(Speakers.layer),
    Layer.provideMerge(VoiceState.layer),
    Layer.provide(platform),
  );
};

/**
 * The error type is never: building the services has no expected failure, though it can still die
 * or be interrupted.
 */
export type VoiceRuntime = ManagedRuntime.ManagedRuntime<Voice, never>;

/** Builds the services on first use and releases them when disposed. */
export const createVoiceRuntime = (options?: VoiceRuntimeOptions): VoiceRuntime =>
  ManagedRuntime.make(voiceLayer(options));
