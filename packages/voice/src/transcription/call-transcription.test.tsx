import { Deferred, Effect, Layer, Stream } from "effect";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { FakeCall } from "../testing/fake-phone";
import { CallTranscription } from "./call-transcription";
import { RemoteAudio } from "./remote-audio";
import { Transcription, type TranscriptionAudioEvent, type TranscriptionEvent } from "./transcription";

/** Records how much it heard, and how loud. */
const listener = Layer.succeed(Transcription, {
  transcribe: (audio, { format }) =>
    Stream.map(audio, (event: TranscriptionAudioEvent): TranscriptionEvent => ({
      type: "delta",
      contentIndex: 0,
      itemId: format,
      delta: event.type === "commit" ? "commit" : `${event.audio.byteLength} ${loudest(event.audio)}`,
    })),
});

const loudest = ({ buffer }: Uint8Array) => Math.max(...new Int16Array(buffer as ArrayBuffer));

const transcribe = (
  call: FakeCall,
  callEnded: Effect.Effect<void>,
  commitIntervalMs?: number,
  onHeard: () => unknown = () => {},
) =>
  Effect.runPromise(
    Effect.gen(function* () {
      const service = yield* CallTranscription;
      const options = commitIntervalMs === undefined ? {} : { commitIntervalMs };
      const heard = service.transcribe({ call, voiceCallId: "record", callEnded, options });
      return yield* Stream.runCollect(Stream.tap(heard, () => Effect.sync(onHeard)));
    }).pipe(Effect.provide(Layer.provide(CallTranscription.layer, Layer.merge(listener, RemoteAudio.layer)))),
  );

test("hears the other party's real sound in frames, with its marks, to the last short one", async () => {
  // Browsers play nothing in a page that nobody has touched.
  await userEvent.click(document.documentElement);
  const context = new AudioContext();
  const tone = context.createOscillator();
  const line = context.createMediaStreamDestination();
  tone.connect(line);
  tone.start();
  const call = new FakeCall("open");
  call.getRemoteStream = () => line.stream;
  const ended = Deferred.makeUnsafe<void>();
  let count = 0;
  const onHeard = () => ++count === 7 && Deferred.doneUnsafe(ended, Effect.void);
  const heard = (await transcribe(call, Deferred.await(ended), 150, onHeard)).map((event) => {
    expect(event).toMatchObject({ voiceCallId: "record", itemId: "pcm16" });
    return event.type === "delta" ? event.delta.split(" ") : [];
  });
  await context.close();

  const frames = heard.filter(([size]) => size !== "commit");
  expect(frames.length).toBeGreaterThan(3);
  expect(new Set(frames.slice(0, -1).map(([size]) => size))).toEqual(new Set(["4800"]));
  expect(Number(frames.at(-1)![0])).toBeLessThanOrEqual(4800);
  expect(Number(frames[2]![1])).toBeGreaterThan(20_000);
  // Two frames reach 150 ms, and the count begins anew.
  expect(heard.slice(0, 6).map(([size]) => size)).toEqual(["4800", "4800", "commit", "4800", "4800", "commit"]);
});

test("a call that ends before anything is heard gives an empty transcript", async () => {
  const call = new FakeCall("open");
  call.getRemoteStream = () => ({ getAudioTracks: () => [] }) as never;
  setTimeout(() => call.turn("closed", "disconnect"), 20);
  expect(await transcribe(call, Effect.never)).toEqual([]);
});

test.each([99, 30_001, Number.NaN])("refuses marks every %s ms", async (interval) => {
  await expect(transcribe(new FakeCall("open"), Effect.never, interval)).rejects.toMatchObject({
    reason: "invalid-input",
  });
});
