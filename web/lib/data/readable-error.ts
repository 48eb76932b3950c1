import { ConvexError } from "convex/values";

/** A failure of a backend function, with the function's own sentence as its message. */
export class BackendError extends Error {
  override name = "BackendError";
  readonly code?: string;

  constructor(message: string, options: { code?: string; cause: unknown }) {
    super(message, { cause: options.cause });
    this.code = options.code;
  }
}

/**
 * The client library puts its own words around the message and keeps what the function said in `data`. Every caller
 * gets the plain sentence; failures without one pass unchanged.
 */
export function readableError(error: unknown): unknown {
  if (!(error instanceof ConvexError)) return error;
  const data: unknown = error.data;
  if (typeof data === "string") return new BackendError(data, { cause: error });
  if (typeof data === "object" && data !== null && "message" in data && typeof data.message === "string") {
    const code = "code" in data && typeof data.code === "string" ? data.code : undefined;
    return new BackendError(data.message, { code, cause: error });
  }
  return error;
}
