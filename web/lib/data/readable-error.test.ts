import { ConvexError } from "convex/values";
import { expect, test } from "vitest";
import { BackendError, readableError } from "./readable-error";

test.each([
  ["a sentence", new ConvexError("This lead source is paused."), "This lead source is paused."],
  ["a sentence with a code", new ConvexError({ code: "X", message: "Sign in again." }), "Sign in again."],
])("a refusal with %s says that sentence", (_, refusal, sentence) => {
  const error = readableError(refusal);
  expect(error).toBeInstanceOf(BackendError);
  expect(error).toHaveProperty("message", sentence);
});

test("a fault of the backend names no function, and keeps its details as the cause", () => {
  const fault = new Error("[CONVEX Q(loans:list)] [Request ID: 1] Server Error");
  expect(readableError(fault)).toMatchObject({ message: "Something went wrong. Try again.", cause: fault });
});

test("other failures pass unchanged", () => {
  const failure = new Error("The connection was lost.");
  expect(readableError(failure)).toBe(failure);
});
