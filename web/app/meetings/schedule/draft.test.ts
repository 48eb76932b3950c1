import { expect, test } from "vitest";
import { participantOptions } from "./draft";

const jane = { email: "Jane@X.com", name: "Jane" };

test.each([
  [" Ada@Example.COM ", [jane, { email: "ada@example.com" }]],
  ["jane@x.com", [jane]],
  ["a,b@c.de", [jane]],
  ["ada@", [jane]],
  ["", [jane]],
])("%j offers %j", (typed, options) => {
  expect(participantOptions([jane], typed)).toEqual(options);
});
