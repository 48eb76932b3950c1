/*
 * Plays out calls to test numbers, answering machines, the voicemail box and a conference with
 * guests, without waiting in real time. Dialling runs on fake timers. Where sound matters, a test
 * ticks a room by hand, frame by frame, and judges by the frames a party heard or by what a stub
 * backend was given.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Conference } from "./conference";
import { dialTestNumber } from "./network";
import type { Party } from "./party";
import { person } from "./person";
import { message } from "./playback";
import { Room } from "./room";
import { FRAME_MS, type Frame, loudness } from "./sound/frame";
import { Tone } from "./sound/tone";
import { decodeWav, encodeWav } from "./sound/wav";
import { voicemailBox } from "./voicemail";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Times count from dialling, so the fax ends at 4000 + 20,000 = 24,000 ms. The last number has no
// behaviour of its own and gets the default, a person after four seconds.
test.each<[string, string[]]>([
  ["+16145550190", ["1000 busy"]],
  ["+16145550191", ["25000 no_answer"]],
  ["+16145550192", ["4000 machine_start"]],
  ["+16145550193", ["500 failed"]],
  ["+16145550194", ["4000 fax", "24000 completed"]],
  ["+16145550195", ["4000 person", "9000 completed"]],
  ["+16145550196", ["4000 refuses hold"]],
  ["+16145550150", ["4000 person"]],
])("%s: %j", async (number, expected) => {
  const events: string[] = [];
  const begin = Date.now();
  const note = (what: string) => void events.push(`${Date.now() - begin} ${what}`);
  const far = dialTestNumber(number, {
    onAnswer: (_party, about) => note(about?.answeredBy ?? (about?.refusesHold ? "refuses hold" : "person")),
    onEnd: note,
  });
  // Well past the longest delay of 25 seconds, so that an event too many would show up as well.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(events).toEqual(expected);
  far.hangUp();
});

/** Runs a room for some seconds and returns what `listener` heard. */
function listen(seconds: number, ...parties: Party[]): Frame[] {
  const room = new Room();
  const heard: Frame[] = [];
  room.add({ speak: () => undefined, hear: (frame) => void heard.push(frame) });
  for (const party of parties) room.add(party);
  // Ticks follow each other at once: twelve seconds are 600 frames of 20 ms.
  for (let time = 0; time < seconds * 1000; time += FRAME_MS) room.tick();
  return heard;
}

/** Speaks only within the given seconds. */
function speaker(pitch: number, from: number, to: number): Party {
  const tone = new Tone([pitch]);
  let time = 0;
  return {
    speak: () => {
      // Time is counted in calls of speak, so it begins when the party is first asked for sound,
      // not when it is made.
      time += FRAME_MS / 1000;
      return time > from && time <= to ? tone.next() : undefined;
    },
    hear: () => undefined,
  };
}

const loudSeconds = (frames: readonly Frame[]) =>
  (frames.filter((frame) => loudness(frame) > 0.05).length * FRAME_MS) / 1000;

test("a message waits for the end of the machine's greeting", () => {
  const frames = Array.from({ length: 100 }, () => new Tone([700]).next());
  let endedAfter = 0;
  const recording = message(frames, () => (endedAfter = heardBy.length));
  const heardBy: Frame[] = [];
  const machine = speaker(500, 0, 3);
  const room = new Room();
  room.add({ speak: () => machine.speak(), hear: (frame) => void heardBy.push(frame) });
  room.add(recording);
  for (let time = 0; time < 10_000; time += FRAME_MS) room.tick();
  const first = heardBy.findIndex((frame) => loudness(frame) > 0.05);
  // The greeting lasts three seconds and the message waits for one more of quiet, so it begins at
  // about four; the precision of 0 allows half a second.
  expect((first * FRAME_MS) / 1000).toBeCloseTo(4, 0);
  expect(loudSeconds(heardBy)).toBe(2);
  expect(endedAfter).toBeLessThan(10_000 / FRAME_MS);
});

test("the recorder keeps what was said after the beep, and nothing of a silent caller", () => {
  const done = vi.fn();
  const box = voicemailBox([], done);
  const beep = listen(12, box, speaker(600, 2, 4));
  // Checked before the second box is made, since that one shares the same mock.
  expect(done).toHaveBeenCalledOnce();
  // The caller's two seconds and 0.4 of the beep.
  expect(loudSeconds(beep)).toBeCloseTo(2.4);
  expect(loudSeconds(decodeWav(box.finish()!))).toBeCloseTo(2);
  const silent = voicemailBox([], done);
  listen(12, silent);
  expect(silent.finish()).toBeUndefined();
});

test("sound files survive, foreign ones are refused", () => {
  const frames = [new Tone([500]).next(), new Tone([900]).next()];
  expect(decodeWav(encodeWav(frames))).toEqual(frames);
  // Has the first letters of a WAV file and more than the usual 44 bytes of header, so neither of
  // these alone gives it away.
  expect(() => decodeWav(Buffer.from("RIFF, but of another kind, and long enough for a header"))).toThrow(
    "isn't a telephone sound file",
  );
});

test("a guest who comes while the borrower waits for a colleague isn't recorded, as the backend has it", () => {
  const keep = vi.fn<(kept: { sound: Buffer }) => void>();
  const backend = { tell: vi.fn(), keep, ask: vi.fn(), settled: vi.fn() };
  const call = new Conference({ id: "call", owner: "caller", isRecorded: true, backend, onEnd: vi.fn() });
  const ring = (label: string, isMember: boolean) => call.expect(label, { hangUp: vi.fn(), isMember });
  const join = (label: string, seconds: number) => {
    call.join(label, speaker(600, 0, 60));
    for (let time = 0; time < seconds * 1000; time += FRAME_MS) call.room.tick();
  };
  ring("caller", true);
  join("caller", 0);
  ring("callee", false);
  join("callee", 2);
  // Both ring before the caller leaves, so the colleague is still expected while the guest is on
  // the call.
  ring("invite:colleague", true);
  ring("invite:guest", false);
  call.leave("caller", "completed");
  join("invite:guest", 5);
  join("invite:colleague", 1);
  call.end("completed");
  // Two seconds with the callee and one with the colleague, in a single recording; the guest's
  // five are left out.
  expect(keep.mock.calls.map(([{ sound }]) => decodeWav(sound).length * FRAME_MS)).toEqual([3000]);
});

test("what played people say is told in words, a phrase at a time", () => {
  const told: object[] = [];
  const tell = (name: string, ask: object) => {
    if (name === "heard") told.push(ask);
  };
  const backend = { tell, keep: vi.fn(), ask: vi.fn(), settled: vi.fn() };
  const call = new Conference({ id: "call", owner: "caller", isRecorded: false, backend, onEnd: vi.fn() });
  call.expect("callee", { hangUp: vi.fn() });
  call.join("callee", person("+16145550150"));
  // The phrases run from 0 to 900 ms and from 1800 to 3600. A third begins at 4500 and is still
  // being spoken at the end, so it isn't told yet.
  for (let time = 0; time < 5000; time += FRAME_MS) call.room.tick();
  expect(told).toEqual([
    { voiceCallId: "call", label: "callee", text: "Hello?" },
    { voiceCallId: "call", label: "callee", text: "Yes, this is a good time." },
  ]);
});
