import { clamp, type Frame } from "./frame";

// G.711 µ-law, the codec that every telephone and every browser knows.

const BIAS = 0x84;
const CLIP = 32_635;

function encodeSample(sample: number): number {
  const sign = sample < 0 ? 0x80 : 0;
  const magnitude = Math.min(CLIP, Math.abs(sample)) + BIAS;
  const exponent = 31 - Math.clz32(magnitude) - 7;
  return ~(sign | (exponent << 4) | ((magnitude >> (exponent + 3)) & 0x0f)) & 0xff;
}

function decodeSample(byte: number): number {
  const value = ~byte & 0xff;
  const magnitude = (((value & 0x0f) << 3) + BIAS) << ((value >> 4) & 7);
  return value & 0x80 ? BIAS - magnitude : magnitude - BIAS;
}

const DECODED = Int16Array.from({ length: 256 }, (_, byte) => decodeSample(byte));

export const decodeG711 = (bytes: Uint8Array): Frame => Int16Array.from(bytes, (byte) => DECODED[byte]!);

export const encodeG711 = (frame: Frame): Buffer => Buffer.from(frame.map((sample) => encodeSample(clamp(sample))));
