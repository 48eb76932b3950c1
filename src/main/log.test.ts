import { expect, test } from "vitest";
import { redact } from "./log";

test("the log holds no secrets and nobody's numbers", () => {
  const line =
    "GET /api/x?token=abc&a=1 com.veltoos.desktop://auth/callback#token=x Bearer abc.def for ada@example.com, " +
    "+1 (415) 555-0134, +14155550134, 123-45-6789 and 000123456789 at main.js:120:14 on 127.0.0.1:43671";
  expect(redact(line)).toBe(
    "GET /api/x?token=[secret]&a=1 com.veltoos.desktop:[link] Bearer [secret] for [email], " +
      "[phone], [number], [number] and [number] at main.js:120:14 on 127.0.0.1:43671",
  );
});
