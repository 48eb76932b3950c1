import { compareValues, type Value } from "convex/values";
import { expect, test } from "vitest";
import { bytesOf, keyFrom, keyOf } from "./keys";

test("keys sort as the values do, and so do their bytes", () => {
  const values: (Value | undefined)[] = [
    ...[undefined, null, true, false, 0n, -1n, 1n, -(2n ** 63n), 2n ** 63n - 1n],
    ...[0, -0, 1, -1, 0.5, -0.5, 1e300, -1e300, 5e-324, Infinity, -Infinity, NaN, 255, 256, 65536],
    ...[
      "",
      "a",
      "ab",
      "b",
      "A",
      "é",
      "\0",
      "\0\0",
      "\x01",
      "a\0",
      "a\x01",
      "a\x02",
      "\uffff",
      "\ue000",
      "😀",
      "a😀",
      "\ud7ff",
    ],
    ...[[], [1], [1, 2], [2], [[]], ["a", 1], ["a\0"], [null]],
    ...[{}, { a: 1 }, { a: 2 }, { a: 1, b: 1 }, { b: 1 }, { a: [] }],
    ...[new ArrayBuffer(0), new Uint8Array([0]).buffer, new Uint8Array([0, 1]).buffer, new Uint8Array([255]).buffer],
  ];
  const byKey = values.map((a) => values.map((b) => (keyOf(a) < keyOf(b) ? -1 : keyOf(a) === keyOf(b) ? 0 : 1)));
  expect(byKey).toEqual(values.map((a) => values.map((b) => Math.sign(compareValues(a, b)))));
  const [otherNaN] = new Float64Array(new BigUint64Array([0xfff8n << 48n]).buffer);
  expect(keyOf(otherNaN)).toBe(keyOf(NaN));
  const keys = [...values.map(keyOf), keyOf("\ue000\ue400"), keyOf("\ue7ff\uffff")];
  expect(keys.map((key) => keyFrom(bytesOf(key)))).toEqual(keys);
  expect(
    keys
      .map(bytesOf)
      .toSorted((a, b) => Buffer.compare(a, b))
      .map(keyFrom),
  ).toEqual(keys.toSorted());
});
