import { RuleError } from "@velto/utils/rule-error";
import { ConvexError } from "convex/values";

/** A failure of a backend function, with the function's own sentence as its message. */
export class BackendError extends RuleError {
  override name = "BackendError";
  readonly code?: string;
  /** The fields that the failure is about, where the function names them. */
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
 * The client library puts its own words around the message and keeps the function's own sentence in `data`. Callers get
 * that sentence alone. A failure without one gets a general sentence; its cause keeps the details.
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
 * Whether a page was requested with a cursor of another database query, for example because the member's role has
 * changed. Production deployments say so in the error's data only.
 */
export function isPlaceLost(error: unknown): boolean {
  const data: unknown = error instanceof ConvexError ? error.data : undefined;
  return (
    typeof data === "object" && data !== null && "paginationError" in data && data.paginationError === "InvalidCursor"
  );
}

/** The backend couldn't write to its disk, for example because it is full. */
const UNSTORED = "unstored";

/**
 * Whether the backend refused the change by a rule. The same value would be refused again, so the field shows the
 * stored value. After any other failure the typed text stays, for another try.
 */
export const isRefusal = (error: unknown): boolean => error instanceof BackendError && !isUnstored(error);

/** Whether the same change can be stored once the disk has room again. */
export const isUnstored = (error: unknown): boolean => error instanceof BackendError && error.code === UNSTORED;

/** The change itself was valid: the same member can store it after signing in again. */
export const isSessionEnded = (error: unknown): boolean =>
  error instanceof BackendError && error.code === "sessionEnded";

/** The record was removed, perhaps by a colleague at the same moment. */
export const isGone = (error: unknown): boolean => error instanceof BackendError && error.code === "gone";

/** The connection was interrupted for too long, so the change isn't sent without asking the member. */
export const isHeldUp = (error: unknown): boolean => error instanceof BackendError && error.code === "heldUp";

/** What a member reads about a failure: the function's own sentence, or else the given one. */
export const failureSentence = (error: unknown, otherwise = "Try again."): string =>
  error instanceof BackendError ? error.message : otherwise;
