import { expect, test } from "vitest";
import { keepKnown } from "./keep-known";

const message = (id: string, body = id) => ({ _id: id, body, attachments: [] });
const entry = (id: string, ...messages: object[]) => ({ kind: "message", item: { _id: id }, row: { messages } });

test("rows stay the same objects when others come, go or change around them", () => {
  const known = { page: [entry("ada", message("1"), message("2")), entry("ben", message("3"))], isDone: true };
  const next = {
    page: [entry("ben", message("3"), message("4")), entry("ada", message("1"), message("2"))],
    isDone: true,
  };
  const kept = keepKnown(known, structuredClone(next)) as typeof known;
  expect(kept).toEqual(next);
  expect(kept.page[1]).toBe(known.page[0]);
  expect(kept.page[0]!.row.messages[0]).toBe(known.page[1]!.row.messages[0]);
  expect(keepKnown(known, structuredClone(known))).toBe(known);
});

test.each([
  [
    [1, 2],
    [2, 1],
  ],
  [[message("1")], [message("1"), message("1")]],
  [{ a: 1 }, { b: undefined }],
  [{ a: 1, b: 2 }, { a: 1 }],
  [[], {}],
  [null, []],
  [[message("1", "Hi")], [message("1", "Hello")]],
  [new Uint8Array([1]).buffer, new Uint8Array([2]).buffer],
])("what was %j becomes %j", (known, next) => {
  expect(keepKnown(known, next)).toStrictEqual(next);
});
