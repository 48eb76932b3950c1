import { Context, Deferred, Effect, Layer, Queue, type Scope, Stream } from "effect";
import { TranscriptionError, type TranscriptionReason } from "../state/errors";
import { PCM_PROCESSOR, pcmWorklet } from "./pcm-worklet";
import type { TranscriptionAudioEvent } from "./transcription";

const RATE_HZ = 24_000;
const BYTES_PER_MS = 48;
const BUFFERED_EVENTS = 50;

export interface CaptureOptions {
  /** After how much sound the service is told to finish the text so far. */
  readonly commitIntervalMs: number;
  /** The capture ends when this does. */
  readonly until: Effect.Effect<unknown>;
}

/** Captures the other party's sound, which goes on playing. It never opens a microphone. */
export class RemoteAudio extends Context.Service<
  RemoteAudio,
  {
    readonly capture: (
      stream: MediaStream,
      options: CaptureOptions,
    ) => Stream.Stream<TranscriptionAudioEvent, TranscriptionError>;
  }
>()("@velto/voice/transcription/RemoteAudio") {
  static readonly layer = Layer.succeed(RemoteAudio, {
    capture: (stream, options) =>
      Stream.callback<TranscriptionAudioEvent, TranscriptionError>((queue) => record(stream, options, queue), {
        bufferSize: BUFFERED_EVENTS,
        // The audio thread can't wait for a slow reader.
        strategy: "dropping",
      }),
  });
}

type AudioQueue = Parameters<Parameters<typeof Stream.callback<TranscriptionAudioEvent, TranscriptionError>>[0]>[0];

const failed =
  (message: string, reason: TranscriptionReason = "audio") =>
  () =>
    new TranscriptionError({ message, reason });

const record = Effect.fnUntraced(function* (
  stream: MediaStream,
  { commitIntervalMs, until }: CaptureOptions,
  queue: AudioQueue,
) {
  const context = yield* acquire(
    "Remote audio capture is unavailable.",
    () => new AudioContext({ sampleRate: RATE_HZ }),
    (opened) => opened.close(),
  );
  if (context.sampleRate !== RATE_HZ) {
    return yield* failed("Remote audio capture requires a 24 kHz AudioContext.")();
  }
  const address = yield* acquire(
    "Unable to load the remote audio processor.",
    () => URL.createObjectURL(new Blob([pcmWorklet], { type: "text/javascript" })),
    (url) => URL.revokeObjectURL(url),
  );
  yield* within(
    "10 seconds",
    () => context.audioWorklet.addModule(address),
    "Unable to load the remote audio processor.",
    "Remote audio setup timed out.",
  );
  const source = yield* acquire(
    "The call's remote audio is unavailable.",
    () => context.createMediaStreamSource(stream),
    (node) => node.disconnect(),
  );
  const processor = yield* acquire(
    "Unable to start remote audio capture.",
    () =>
      new AudioWorkletNode(context, PCM_PROCESSOR, {
        channelCount: 1,
        channelCountMode: "explicit",
        outputChannelCount: [1],
      }),
    (node) => {
      node.port.onmessage = null;
      node.onprocessorerror = null;
      node.port.close();
      node.disconnect();
    },
  );

  const flushed = Deferred.makeUnsafe<void>();
  const fail = (message: string, reason?: TranscriptionReason) =>
    Effect.runSync(Queue.fail(queue, failed(message, reason)()));
  const emit = (event: TranscriptionAudioEvent) => {
    if (!Queue.offerUnsafe(queue, event)) {
      fail("Remote audio capture exceeded the transcription buffer.", "overflow");
    }
  };
  let uncommitted = 0;
  processor.port.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (data === "flushed") return Deferred.doneUnsafe(flushed, Effect.void);
    if (!(data instanceof ArrayBuffer)) return fail("Invalid remote audio processor output.");
    emit({ type: "audio", audio: new Uint8Array(data) });
    uncommitted += data.byteLength;
    if (uncommitted < commitIntervalMs * BYTES_PER_MS) return;
    uncommitted = 0;
    emit({ type: "commit" });
  };
  processor.onprocessorerror = () => fail("Remote audio processing stopped unexpectedly.");

  source.connect(processor).connect(context.destination);
  yield* within(
    "10 seconds",
    () => context.resume(),
    "Remote audio capture could not resume.",
    "Remote audio capture needs an active audio context.",
  );
  yield* until;
  source.disconnect();
  processor.port.postMessage("flush");
  const unflushed = "Remote audio capture could not flush its final frame.";
  yield* within("1 second", () => Effect.runPromise(Deferred.await(flushed)), unflushed, unflushed);
  yield* Queue.end(queue);
});

const acquire = <A>(
  message: string,
  make: () => A,
  release: (made: A) => unknown,
): Effect.Effect<A, TranscriptionError, Scope.Scope> =>
  Effect.acquireRelease(Effect.try({ try: make, catch: failed(message) }), (made) =>
    Effect.ignoreCause(Effect.promise(async () => release(made))),
  );

const within = (
  duration: "1 second" | "10 seconds",
  work: () => Promise<unknown>,
  message: string,
  lateMessage: string,
) =>
  Effect.tryPromise({ try: work, catch: failed(message) }).pipe(
    Effect.timeoutOrElse({ duration, orElse: () => Effect.fail(failed(lateMessage, "timeout")()) }),
  );
