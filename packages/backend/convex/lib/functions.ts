import { customAction, customMutation, customQuery } from "convex-helpers/server/customFunctions";
import { internal } from "../_generated/api";
import { action, mutation, type MutationCtx, query, type QueryCtx } from "../_generated/server";
import { type Caller, findCaller } from "./caller";
import { fail, NO_PERMISSION } from "./errors";

interface Access {
  /** Borrowers may call it too: for what the frame around every screen reads. */
  anyRole?: boolean;
}

export type MemberQueryCtx = QueryCtx & { caller: Caller };
export type MemberMutationCtx = MutationCtx & { caller: Caller };

function admit(caller: Caller, { anyRole = false }: Access): Caller {
  if (caller.role === "borrower" && !anyRole) fail(NO_PERMISSION);
  return caller;
}

/** A query for signed-in members: `ctx.caller` says who asks. */
export const memberQuery = customQuery(query, {
  args: {},
  input: async (ctx, _args, access: Access) => ({ ctx: { caller: admit(await findCaller(ctx), access) }, args: {} }),
});

export const memberMutation = customMutation(mutation, {
  args: {},
  input: async (ctx, _args, access: Access) => ({ ctx: { caller: admit(await findCaller(ctx), access) }, args: {} }),
});

export const memberAction = customAction(action, {
  args: {},
  input: async (ctx, _args, access: Access) => {
    const caller: Caller = await ctx.runQuery(internal.callers.find, {});
    return { ctx: { caller: admit(caller, access) }, args: {} };
  },
});
