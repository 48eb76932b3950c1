import { ConvexError } from "convex/values";

/** Screens print the sentence as it stands. With a code the payload carries both. */
export function fail(message: string, code?: string): never {
  throw new ConvexError(code === undefined ? message : { code, message });
}

export const NO_PERMISSION = "You don't have permission to do this.";
