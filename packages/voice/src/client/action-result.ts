import type { VoiceIssue } from "../state/errors";

/** "interrupted": nothing was done, or the work was called off. */
export type VoiceActionResult =
  | { readonly status: "success" }
  | { readonly status: "interrupted" }
  | { readonly status: "failure"; readonly issue: VoiceIssue };

export const SUCCESS: VoiceActionResult = { status: "success" };
export const INTERRUPTED: VoiceActionResult = { status: "interrupted" };
