import { Buffer } from "node:buffer";
import type { Value } from "convex/values";

/**
 * Order-preserving text for values: comparing two keys as plain strings gives the order of the values, so one
 * comparison serves indexes, page cursors and the ranges that live queries have read.
 *
 * A value is a type tag followed by its payload; payloads that vary in length end with END, below every tag.
 */
const END = "\0";
const TAG = {
  undefined: "\x01",
  null: "\x02",
  bigint: "\x03",
  number: "\x04",
  false: "\x05",
  true: "\x06",
  string: "\x07",
  bytes: "\x08",
  array: "\x09",
  object: "\x0a",
};

/** Above every key that continues a complete value. */
export const AFTER = "\uffff";

const scratch = new DataView(new ArrayBuffer(8));
const NOT_A_NUMBER = 0x7ff8_0000_0000_0000n;

export function keyOf(value: Value | undefined): string {
  switch (typeof value) {
    case "undefined":
      return TAG.undefined;
    case "string":
      return TAG.string + textKey(value) + END;
    case "number":
      // Processors make several kinds of "not a number"; all are one value.
      if (Number.isNaN(value)) scratch.setBigUint64(0, NOT_A_NUMBER);
      else scratch.setFloat64(0, value);
      return TAG.number + numberKey(scratch.getUint8(0) > 0x7f);
    case "boolean":
      return value ? TAG.true : TAG.false;
    case "bigint":
      scratch.setBigInt64(0, value);
      return TAG.bigint + numberKey(false);
    default:
      if (value === null) return TAG.null;
      if (Array.isArray(value)) return TAG.array + value.map(keyOf).join("") + END;
      if (value instanceof ArrayBuffer) return TAG.bytes + textKey(Buffer.from(value).toString("latin1")) + END;
      return TAG.object + objectKey(value as Record<string, Value>) + END;
  }
}

function objectKey(value: Record<string, Value>): string {
  return Object.keys(value)
    .sort()
    .map((name) => keyOf([name, value[name]!]))
    .join("");
}

/** The eight bytes in `scratch` as characters, with the sign turned; negative floats also grow downwards. */
function numberKey(isNegativeFloat: boolean): string {
  const high = scratch.getUint32(0) ^ (isNegativeFloat ? 0xffffffff : 0x80000000);
  const low = scratch.getUint32(4) ^ (isNegativeFloat ? 0xffffffff : 0);
  return String.fromCharCode(
    (high >>> 24) & 255,
    (high >>> 16) & 255,
    (high >>> 8) & 255,
    high & 255,
    (low >>> 24) & 255,
    (low >>> 16) & 255,
    (low >>> 8) & 255,
    low & 255,
  );
}

const HIGH = /[\ud800-\uffff]/;

function textKey(text: string): string {
  let key = text;
  if (key.includes("\x01")) key = key.replaceAll("\x01", "\x01\x02");
  if (key.includes(END)) key = key.replaceAll(END, "\x01\x01");
  // Texts are ordered by their UTF-8 bytes, where characters beyond the basic plane come last. In a JavaScript
  // string their surrogates stand before U+E000, so the two areas change places.
  if (HIGH.test(key)) {
    key = key.replace(/[\ud800-\uffff]/g, (unit) => {
      const code = unit.charCodeAt(0);
      return String.fromCharCode(code < 0xe000 ? code + 0x2000 : code - 0x800);
    });
  }
  return key;
}

const HALF = /[\ud800-\udfff]/;

/** A key for the disk, in the same order. UTF-8 knows no single halves of pairs, which `textKey` may leave. */
export function bytesOf(key: string): Uint8Array {
  if (!HALF.test(key)) return Buffer.from(key);
  const bytes: number[] = [];
  for (let at = 0; at < key.length; at++) {
    const unit = key.charCodeAt(at);
    if (unit < 0x80) bytes.push(unit);
    else if (unit < 0x800) bytes.push(0xc0 | (unit >> 6), 0x80 | (unit & 63));
    else bytes.push(0xe0 | (unit >> 12), 0x80 | ((unit >> 6) & 63), 0x80 | (unit & 63));
  }
  return Uint8Array.from(bytes);
}

export function keyFrom(bytes: Uint8Array): string {
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString();
  if (!text.includes("\ufffd")) return text;
  let key = "";
  for (let at = 0; at < bytes.length;) {
    const first = bytes[at++]!;
    if (first < 0x80) key += String.fromCharCode(first);
    else if (first < 0xe0) key += String.fromCharCode(((first & 31) << 6) | (bytes[at++]! & 63));
    else key += String.fromCharCode(((first & 15) << 12) | ((bytes[at++]! & 63) << 6) | (bytes[at++]! & 63));
  }
  return key;
}
