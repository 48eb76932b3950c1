// 47 CFR 64.1200(a)(10) names the words that end it at once, and binds us as well to any other plain way of saying it: those
// are read by a language model, and by the officer where it is in doubt.

const STOP_WORDS = new Set(["stop", "stopall", "unsubscribe", "cancel", "end", "quit", "revoke", "optout"]);
const START_WORDS = new Set(["start", "unstop"]);

/** A message that is nothing but one of these words, however it is written. */
export function wordIn(text: string): "stop" | "start" | undefined {
  const word = text.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, "");
  if (STOP_WORDS.has(word)) return "stop";
  return START_WORDS.has(word) ? "start" : undefined;
}

/** "automatic" is all that leaves by itself, whichever way it goes. */
export const REFUSABLE = ["automatic", "texts", "calls", "letters"] as const;
export type Refusable = (typeof REFUSABLE)[number];

export type Medium = "sms" | "email" | "call";
export const WAYS = { sms: "texts", email: "letters", call: "calls" } as const satisfies Record<Medium, Refusable>;
