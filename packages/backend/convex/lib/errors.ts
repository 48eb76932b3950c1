import { RuleError } from "@velto/utils/rule-error";
import { ConvexError } from "convex/values";

/** Screens print the sentence as it stands. With a code the payload carries both. */
export function fail(message: string, code?: string): never {
  throw new ConvexError(code === undefined ? message : { code, message });
}

/** A record of another company counts as gone, too. Pages that get this on a removal take it for done. */
export function failGone(): never {
  fail("This record no longer exists.", "gone");
}

export const NO_PERMISSION = "You don't have permission to do this.";

/** Lets the sentence of a broken rule through: of all that a function throws, only these errors reach the screen. */
export function readable<Ctx, Args, Result>(handler: (ctx: Ctx, args: Args) => Result) {
  return async (ctx: Ctx, args: Args): Promise<Awaited<Result>> => {
    try {
      return await handler(ctx, args);
    } catch (error) {
      throw error instanceof RuleError ? new ConvexError(error.message) : error;
    }
  };
}
