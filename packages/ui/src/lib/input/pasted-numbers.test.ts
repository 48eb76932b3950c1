import type { ClipboardEvent } from "react";
import { expect, test, vi } from "vitest";
import { pastedNumbers } from "./pasted-numbers";

test.each([
  ["$1,234.56", true],
  ["950", true],
  ["1.234,56", false],
  ["(500)", false],
  ["-500", false],
])("takes a pasted number only: %s", (text, isTaken) => {
  const preventDefault = vi.fn();
  const event = { clipboardData: { getData: () => text }, preventDefault };
  pastedNumbers({ min: 0 }).onPaste(event as unknown as ClipboardEvent<HTMLInputElement>);
  expect(preventDefault).toHaveBeenCalledTimes(isTaken ? 0 : 1);
});
