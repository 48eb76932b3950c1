import type { VoiceIssue } from "../state/errors";

/** "interrupted": nothing was done, or the action was canceled. */
export type VoiceActionResult =
  | { readonly status: "success" }
  | { readonly status: "interrupted" }
  | { readonly status: "failure"; readonly issue: VoiceIssue };

export const SUCCESS: VoiceActionResult = { status: "success" };
export const INTERRUPTED: VoiceActionResult = { status: "interrupted" };
