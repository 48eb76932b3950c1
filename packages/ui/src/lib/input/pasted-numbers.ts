import type { ClipboardEvent } from "react";
import { type NumberRules, readPastedNumber } from "./number-text";

/**
 * For inputs that format digits as they come. These would take the digits out of any pasted text: "1.234,56" would become
 * 1.23, and "(500)" 500.
 */
export const pastedNumbers = (rules?: NumberRules) => ({
  onPaste: (event: ClipboardEvent<HTMLInputElement>) => {
    const reading = readPastedNumber(event.clipboardData.getData("text"), rules);
    if (reading?.refusal !== undefined) event.preventDefault();
  },
});
