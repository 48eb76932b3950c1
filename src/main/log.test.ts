import { expect, test } from "vitest";
import { expected, NativeError } from "./errors";
import { redact, untilItWorks } from "./log";

test("the log holds no secrets and nobody's numbers", () => {
  const line =
    "GET /api/x?token=abc&a=1 com.veltoos.desktop://auth/callback#token=x Bearer abc.def for ada@example.com, " +
    "+1 (415) 555-0134, +14155550134, 123-45-6789 and 000123456789 at main.js:120:14 on 127.0.0.1:43671";
  expect(redact(line)).toBe(
    "GET /api/x?token=[secret]&a=1 com.veltoos.desktop:[link] Bearer [secret] for [email], " +
      "[phone], [number], [number] and [number] at main.js:120:14 on 127.0.0.1:43671",
  );
});

test("a failure that comes again and again is told once until it has worked", () => {
  const told: string[] = [];
  const { failed, worked } = untilItWorks((message, error) => told.push(`${message}: ${(error as Error).message}`));
  const offline = () => failed("Asking", new NativeError(expected("No connection.", new Error("ENETUNREACH"))));
  offline();
  offline();
  failed("Asking", new NativeError(expected("No room.")));
  offline();
  worked();
  offline();
  expect(told).toEqual(["Asking: No connection.", "Asking: No room.", "Asking: No connection."]);
});
