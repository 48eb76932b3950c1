import { Context, Effect, Layer, Stream } from "effect";
import { listenTo, type PhoneCall } from "../devices/surface";
import { TranscriptionError } from "../state/errors";
import { RemoteAudio } from "./remote-audio";
import { Transcription, type TranscriptionEvent } from "./transcription";

const DEFAULT_COMMIT_MS = 5000;
const MIN_COMMIT_MS = 100;
const MAX_COMMIT_MS = 30_000;
const PENDING_EVENTS = 256;

export interface CallTranscriptionOptions {
  readonly commitIntervalMs?: number;
}

export type CallTranscriptionEvent = TranscriptionEvent & { readonly voiceCallId: string };

export interface TranscribeCall {
  readonly call: PhoneCall;
  readonly voiceCallId: string;
  readonly callEnded: Effect.Effect<void>;
  readonly options?: CallTranscriptionOptions;
}

/** Transcribes what the other party says on a call. */
export class CallTranscription extends Context.Service<
  CallTranscription,
  { readonly transcribe: (input: TranscribeCall) => Stream.Stream<CallTranscriptionEvent, TranscriptionError> }
>()("@velto/voice/transcription/CallTranscription") {
  static readonly layer = Layer.effect(
    CallTranscription,
    Effect.gen(function* () {
      const transcription = yield* Transcription;
      const remoteAudio = yield* RemoteAudio;

      const begin = Effect.fnUntraced(function* ({ call, voiceCallId, callEnded, options }: TranscribeCall) {
        const commitIntervalMs = options?.commitIntervalMs ?? DEFAULT_COMMIT_MS;
        if (voiceCallId.trim() === "" || !(commitIntervalMs >= MIN_COMMIT_MS && commitIntervalMs <= MAX_COMMIT_MS)) {
          return yield* new TranscriptionError({
            message: "A voiceCallId and a commit interval between 100 and 30000 ms are required.",
            reason: "invalid-input",
          });
        }
        const ended = Effect.raceFirst(callEnd(call), callEnded);
        const stream = yield* Effect.raceFirst(remoteStream(call), Effect.as(ended, undefined));
        if (!stream) return Stream.empty;

        let isCapturing = false;
        const audio = Stream.suspend(() => {
          isCapturing = true;
          return remoteAudio.capture(stream, { commitIntervalMs, until: ended });
        });
        // A running capture ends by itself after its last frame; one that never began must not keep the session open.
        const endedUnheard = Effect.andThen(
          ended,
          Effect.suspend(() => (isCapturing ? Effect.never : Effect.void)),
        );
        return transcription.transcribe(audio, { format: "pcm16" }).pipe(
          Stream.interruptWhen(endedUnheard),
          Stream.map((event) => ({ ...event, voiceCallId })),
          Stream.buffer({ capacity: PENDING_EVENTS }),
        );
      });
      return { transcribe: (input) => Stream.unwrap(begin(input)) };
    }),
  );
}

const callEnd = (call: PhoneCall) =>
  Effect.callback<void>((resume) => {
    const end = () => resume(Effect.void);
    const off = listenTo(call, { disconnect: end, cancel: end, reject: end, error: end });
    if (call.status() === "closed") end();
    return Effect.sync(off);
  });

/** The other party's sound may arrive a moment after the call is connected. */
const remoteStream = (call: PhoneCall): Effect.Effect<MediaStream, TranscriptionError> =>
  Effect.callback<MediaStream>((resume) => {
    const check = () => {
      const stream = call.getRemoteStream();
      if (stream && stream.getAudioTracks().length > 0) resume(Effect.succeed(stream));
    };
    const off = listenTo(call, { audio: check, accept: check });
    check();
    return Effect.sync(off);
  }).pipe(
    Effect.timeoutOrElse({
      duration: "10 seconds",
      orElse: () =>
        Effect.fail(
          new TranscriptionError({ message: "The call's remote audio did not become available.", reason: "timeout" }),
        ),
    }),
  );
