import { expect, it } from "vitest";
import { encodeAudioBufferAsWav } from "./wav";

const encode = (samples: number[], sampleRate = 8000) =>
  new DataView(encodeAudioBufferAsWav({ sampleRate, getChannelData: () => Float32Array.from(samples) }));

it("writes the samples in 16 bits, clipped and without their fraction", () => {
  const file = encode([1, -1, 1.7, 0.5, -0.5, 0.00001, -0.00001, Number.NaN]);
  const samples = Array.from({ length: 8 }, (_, at) => file.getInt16(44 + at * 2, true));
  expect(samples).toEqual([32767, -32768, 32767, 16383, -16384, 0, 0, 0]);
});

it("describes one second of one channel in the header", () => {
  const file = encode(Array.from({ length: 8000 }, () => 0));
  const name = (at: number) => String.fromCharCode(...new Uint8Array(file.buffer, at, 4));
  expect([name(0), name(8), name(12), name(36)]).toEqual(["RIFF", "WAVE", "fmt ", "data"]);
  expect(file.byteLength).toBe(16_044);
  expect([4, 16, 24, 28, 40].map((at) => file.getUint32(at, true))).toEqual([16_036, 16, 8000, 16_000, 16_000]);
  expect([20, 22, 32, 34].map((at) => file.getUint16(at, true))).toEqual([1, 1, 2, 16]);
});
