/**
 * A page sent something that the main process refuses. The message is written for the member and reaches the page
 * unchanged.
 */
export class DesktopInputError extends Error {
  readonly _tag = "DesktopInputError";
  override readonly name = "DesktopInputError";
}

/** An asynchronous call of the platform or the network failed. */
export class NativeError extends Error {
  readonly _tag = "NativeError";
  override readonly name = "NativeError";

  constructor(cause: unknown) {
    super(describeError(cause), { cause });
  }
}

/** A failure whose message says everything, so that the log needs no stack. */
export function expected(message: string, cause?: unknown): Error {
  return Object.assign(new Error(message, { cause }), { stack: undefined });
}

export function describeError(error: unknown): string {
  return error instanceof Error && error.message ? error.message : "Unknown error.";
}
