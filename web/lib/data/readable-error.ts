import { RuleError } from "@velto/utils/rule-error";
import { ConvexError } from "convex/values";

/** A failure of a backend function, with the function's own sentence as its message. */
export class BackendError extends RuleError {
  override name = "BackendError";
  readonly code?: string;
  /** What it is about, where the function names it. */
  readonly fields: readonly string[];

  constructor(message: string, options: { code?: string; fields?: readonly string[]; cause: unknown }) {
    super(message, { cause: options.cause });
    this.code = options.code;
    this.fields = options.fields ?? [];
  }
}

/** How the client library begins its messages: with the function's name, for developers. */
const TECHNICAL = /^\[CONVEX /;

/**
 * The client library puts its own words around the message and keeps what the function said in `data`. Every caller
 * gets the plain sentence. A failure without one says nothing that would help a member; its cause keeps the details.
 */
export function readableError(error: unknown): unknown {
  if (!(error instanceof ConvexError)) {
    if (!(error instanceof Error && TECHNICAL.test(error.message))) return error;
    import("./outdated").then(({ tellIfOutdated }) => tellIfOutdated()).catch(() => undefined);
    return new Error("Something went wrong. Try again.", { cause: error });
  }
  const data: unknown = error.data;
  if (typeof data === "string") return new BackendError(data, { cause: error });
  if (typeof data === "object" && data !== null && "message" in data && typeof data.message === "string") {
    const code = "code" in data && typeof data.code === "string" ? data.code : undefined;
    const fields = "fields" in data && Array.isArray(data.fields) ? (data.fields as string[]) : [];
    return new BackendError(data.message, { code, fields, cause: error });
  }
  return error;
}

/**
 * Whether a page was asked for by a place of another database query: the function asks otherwise than before, as after a
 * change of the member's role. Production deployments tell it by the data alone.
 */
export function isPlaceLost(error: unknown): boolean {
  const data: unknown = error instanceof ConvexError ? error.data : undefined;
  return (
    typeof data === "object" && data !== null && "paginationError" in data && data.paginationError === "InvalidCursor"
  );
}

/** The backend's disk didn't take it, as when it is full. */
const UNSTORED = "unstored";

/**
 * Whether a rule of the backend refused what was sent. A repeat would meet the same rule, so the field shows the stored
 * value again. After any other failure what was typed stays, for another try.
 */
export const isRefusal = (error: unknown): boolean => error instanceof BackendError && !isUnstored(error);

/** Whether the same change will be stored once there is room. */
export const isUnstored = (error: unknown): boolean => error instanceof BackendError && error.code === UNSTORED;

/** Nothing is wrong with what was sent: the same member can store it once they are signed in again. */
export const isSessionEnded = (error: unknown): boolean =>
  error instanceof BackendError && error.code === "sessionEnded";

/** The record was removed, perhaps by a colleague at the same moment. */
export const isGone = (error: unknown): boolean => error instanceof BackendError && error.code === "gone";

/** The line was away for too long, and what was written isn't sent unasked. */
export const isHeldUp = (error: unknown): boolean => error instanceof BackendError && error.code === "heldUp";

/** What a member reads about a failure: the function's own sentence, or else the given one. */
export const failureSentence = (error: unknown, otherwise = "Try again."): string =>
  error instanceof BackendError ? error.message : otherwise;
