import { APICallError } from "@ai-sdk/provider";
import { ServerRefusal, TooMuchToRead } from "./model";

/** The server had begun to answer. What it said instead of going on is the cause. */
export class BrokenOff extends Error {
  constructor(cause?: unknown) {
    super("The model server broke off its answer.", { cause });
  }
}

/** What a server said in place of an answer. */
export interface Refusal {
  kind: "usedUp" | "key" | "tooLong" | "noModel" | "busy" | "away" | "request";
  status?: number | undefined;
  said: string;
  /** How long to wait before the next try, in milliseconds. */
  wait: number;
}

/** Undefined where the server said nothing, as when it fell silent. */
export function refusalIn(error: unknown): Refusal | undefined {
  if (APICallError.isInstance(error)) {
    const { statusCode: status, responseBody: said = "", responseHeaders = {}, message } = error;
    return { kind: kindOf(status, said), status, said: message, wait: waitIn(responseHeaders, said) };
  }
  if (!(error instanceof BrokenOff) || !error.cause) return undefined;
  const said = error.cause instanceof Error ? error.cause.message : JSON.stringify(error.cause);
  const status = Number(/"(?:statusCode|code)":"?([45]\d\d)\b/.exec(said)?.[1]) || 200;
  return { kind: kindOf(status, said), status, said, wait: waitIn({}, said) };
}

const CODE = /"(?:code|type|status|reason|quotaId)"\s*:\s*"([^"]+)"/g;
const USED_UP =
  /^insufficient_quota$|^credit_balance_exhausted$|billing|_(?:spend|usage)_limit_(?:exceeded|reached)$|PerDay/i;
const BUSY = /overloaded|rate_limit|slow_down|unavailable/i;
const TOO_LONG = /^(?:context_length_exceeded|exceed_context_size_error|request_too_large)$/;
/** Most providers have no code for it. */
const TOO_LONG_WORDS = /context.{0,20}(?:length|size|window|limit)|prompt is too long|maximum number of tokens/is;

/** Codes come first: a server that is only busy may mention quotas and bills as well. */
function kindOf(status: number | undefined, said: string): Refusal["kind"] {
  const codes = Array.from(said.matchAll(CODE), ([, code]) => code!);
  const has = (pattern: RegExp) => codes.some((code) => pattern.test(code));
  if (status === 402 || has(USED_UP) || (status === 400 && /credit balance is too low/i.test(said))) return "usedUp";
  if (status === 401 || status === 403 || has(/^API_KEY_INVALID$|^authentication_error$/)) return "key";
  if (status === 404) return "noModel";
  if (status === 429 || status === 503 || status === 529 || has(BUSY)) return "busy";
  if (status === 413 || has(TOO_LONG) || (status && status < 500 && TOO_LONG_WORDS.test(said))) return "tooLong";
  return status === undefined || status >= 500 || status === 408 || status === 409 ? "away" : "request";
}

function waitIn(headers: Record<string, string | undefined>, said: string): number {
  const milliseconds = Number(headers["retry-after-ms"]);
  if (milliseconds > 0) return milliseconds;
  const after = headers["retry-after"] ?? /"retryDelay"\s*:\s*"([\d.]+)s"/.exec(said)?.[1] ?? "0";
  const wait = Number.isNaN(Number(after))
    ? Date.parse(after) - Date.parse(headers["date"] ?? "")
    : Number(after) * 1000;
  return Math.max(wait, 0) || 0;
}

/** A sentence for the chat, where a member or administrator has to act. */
export function failureOf({ kind, status, said }: Refusal, name: string, cause: unknown): Error {
  switch (kind) {
    case "usedUp":
      return new ServerRefusal("Your company's account at the AI provider is used up. Tell your administrator.");
    case "key":
      return new ServerRefusal("The AI provider doesn't accept Velto's key. Ask your administrator to renew it.");
    case "noModel":
      return new ServerRefusal(
        `The AI provider has no model named "${name}". Ask your administrator to choose another.`,
      );
    case "busy":
      return new ServerRefusal("The AI provider is busy. Try again in a few minutes.");
    case "tooLong":
      return new TooMuchToRead("The conversation is too long for the model.");
    case "away":
    case "request":
      if (cause instanceof BrokenOff) return cause;
      if (status === undefined) return new Error("The model server can't be reached.", { cause });
      return new Error(`The model server answered with ${status}: ${said.slice(0, 300)}`);
    default:
      return kind satisfies never;
  }
}
