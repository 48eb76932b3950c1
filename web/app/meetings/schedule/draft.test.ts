import { expect, test } from "vitest";
import { participantOptions } from "./draft";

const jane = { email: "Jane@X.com", name: "Jane" };

test.each([
  [" Ada@Example.COM ", [{ email: "ada@example.com" }]],
  ["jane@x.com", []],
  ["a,b@c.de", []],
  ["ada@", []],
  ["", [jane]],
])("%j offers %j", (typed, options) => {
  expect(participantOptions([jane], typed)).toEqual(options);
});
