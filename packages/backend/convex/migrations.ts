import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalAction, internalMutation } from "./lib/functions";
import { migrations } from "./migrations/list";
import { migrateSome } from "./migrations/migration";
import { moveNumbers } from "./migrations/moveNumbers";
import { sealAnew } from "./migrations/sealAnew";

/** An embedded deployment calls this at its start until no migration is left. */
export const next = internalMutation({
  args: {},
  returns: v.boolean(),
  handler: (ctx) => migrateSome(ctx, { ...migrations, ...sealAnew(), ...moveNumbers() }),
});

/** The same for a hosted deployment: `npx convex run migrations:run`. */
export const run = internalAction({
  args: {},
  handler: async (ctx): Promise<null> => {
    while (await ctx.runMutation(internal.migrations.next, {}));
    return null;
  },
});
