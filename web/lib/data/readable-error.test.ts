import { ConvexError } from "convex/values";
import { expect, test } from "vitest";
import { BackendError, isRefusal, readableError } from "./readable-error";

const FULL = "The disk is full. Free some space and try again.";

test.each([
  ["a sentence", new ConvexError("This lead source is paused."), "This lead source is paused.", true],
  ["a sentence with a code", new ConvexError({ code: "X", message: "Sign in again." }), "Sign in again.", true],
  ["a full disk, which may have room later", new ConvexError({ code: "unstored", message: FULL }), FULL, false],
])("%s is told as it stands", (_, failure, sentence, isRule) => {
  const error = readableError(failure);
  expect(error).toBeInstanceOf(BackendError);
  expect(error).toHaveProperty("message", sentence);
  expect(isRefusal(error)).toBe(isRule);
});

test("a fault of the backend names no function, and keeps its details as the cause", () => {
  const fault = new Error("[CONVEX Q(loans:list)] [Request ID: 1] Server Error");
  expect(readableError(fault)).toMatchObject({ message: "Something went wrong. Try again.", cause: fault });
});

test("other failures pass unchanged", () => {
  const failure = new Error("The connection was lost.");
  expect(readableError(failure)).toBe(failure);
});
