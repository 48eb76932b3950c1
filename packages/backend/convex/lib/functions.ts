import type { Right } from "@velto/definitions/rights";
import type { RegisteredAction, RegisteredMutation, RegisteredQuery } from "convex/server";
import type { ObjectType, PropertyValidators } from "convex/values";
import { internal } from "../_generated/api";
import {
  action,
  type ActionCtx,
  internalAction as plainInternalAction,
  internalMutation as plainInternalMutation,
  internalQuery as plainInternalQuery,
  mutation,
  type MutationCtx,
  query,
  type QueryCtx,
} from "../_generated/server";
import { type Caller, findCaller, hasRight } from "./caller";
import { fail, NO_PERMISSION, readable } from "./errors";
import { withTriggers } from "./triggers";
import { withDurableJobs } from "./durableJobs";

/** Who may call a function. It is a required argument, so that no function can lack the check. */
export type Access =
  | { right: Right; anyRole?: never }
  /** Every member, borrowers too: for what the frame around every screen reads, and for the member's own rows. */
  | { anyRole: true; right?: never };

interface Definition<Args extends PropertyValidators, Ctx, Result> {
  args: Args;
  handler: (ctx: Ctx, args: ObjectType<Args>) => Result;
}

type Answer<Result> = Promise<Awaited<Result>>;

export type MemberQueryCtx = QueryCtx & { caller: Caller };
export type MemberMutationCtx = MutationCtx & { caller: Caller };
type MemberActionCtx = ActionCtx & { caller: Caller };

const mayCall = (caller: Caller, { right, anyRole }: Access) => anyRole === true || hasRight(caller, right);

function admit(caller: Caller, access: Access): Caller {
  return mayCall(caller, access) ? caller : fail(NO_PERMISSION);
}

/** What a function says about itself, for the test that tries every role against every function. */
const noted = <Registered extends object>(registered: Registered, access: Access & { otherwise?: unknown }) =>
  Object.assign(registered, { access });

/** A query for signed-in members: `ctx.caller` says who asks. */
export function memberQuery<Args extends PropertyValidators, Result>({
  args,
  handler,
  ...access
}: Access &
  Definition<Args, MemberQueryCtx, Result> & {
    /** What members without the right get, as an empty list. Without it the query fails for them. */
    otherwise?: NoInfer<Awaited<Result>>;
  }): RegisteredQuery<"public", ObjectType<Args>, Answer<Result>> {
  const run = async (ctx: QueryCtx, given: ObjectType<Args>) => {
    const caller = await findCaller(ctx);
    if (!mayCall(caller, access) && access.otherwise !== undefined) return access.otherwise;
    return handler({ ...ctx, caller: admit(caller, access) }, given);
  };
  return noted(query({ args, handler: readable(run) }), access) as never;
}

/** What each mutation writes is followed by its copies, and what it plans outlasts the platform's own list. */
const prepared = (ctx: MutationCtx): MutationCtx => withTriggers(withDurableJobs(ctx));

export function memberMutation<Args extends PropertyValidators, Result>({
  args,
  handler,
  ...access
}: Access & Definition<Args, MemberMutationCtx, Result>): RegisteredMutation<
  "public",
  ObjectType<Args>,
  Answer<Result>
> {
  const run = async (ctx: MutationCtx, given: ObjectType<Args>) =>
    handler({ ...prepared(ctx), caller: admit(await findCaller(ctx), access) }, given);
  return noted(mutation({ args, handler: readable(run) }), access) as never;
}

/** For a page that has lost its session: a secret argument is the proof. Say which one. */
export function openMutation<Args extends PropertyValidators, Result>({
  args,
  handler,
  proof,
}: Definition<Args, MutationCtx, Result> & { proof: keyof Args & string }): RegisteredMutation<
  "public",
  ObjectType<Args>,
  Answer<Result>
> {
  const run = async (ctx: MutationCtx, given: ObjectType<Args>) => handler(prepared(ctx), given);
  return Object.assign(mutation({ args, handler: readable(run) }), { access: { proof } }) as never;
}

/** For outside calls that the member waits for. It has no database: a job serves most cases better. */
export function memberAction<Args extends PropertyValidators, Result>({
  args,
  handler,
  ...access
}: Access & Definition<Args, MemberActionCtx, Result>): RegisteredAction<"public", ObjectType<Args>, Answer<Result>> {
  const run = async (ctx: ActionCtx, given: ObjectType<Args>) => {
    const caller: Caller = await ctx.runQuery(internal.callers.find, {});
    return handler({ ...ctx, caller: admit(caller, access) }, given);
  };
  return noted(action({ args, handler: readable(run) }), access) as never;
}

// Functions that only other functions call. They name no caller: the function that starts them has checked the rights.

interface Handled<Ctx> {
  handler: (ctx: Ctx, args: unknown) => unknown;
}

const withSentences = <Ctx>(definition: unknown, prepare = (ctx: Ctx) => ctx) => {
  // The package takes a bare function as well.
  const { handler, ...rest } = (
    typeof definition === "function" ? { handler: definition } : definition
  ) as Handled<Ctx>;
  return { ...rest, handler: readable((ctx: Ctx, args: unknown) => handler(prepare(ctx), args)) } as never;
};

export const internalQuery: typeof plainInternalQuery = (definition: unknown) =>
  plainInternalQuery(withSentences<QueryCtx>(definition));

export const internalMutation: typeof plainInternalMutation = (definition: unknown) =>
  plainInternalMutation(withSentences<MutationCtx>(definition, prepared));

export const internalAction: typeof plainInternalAction = (definition: unknown) =>
  plainInternalAction(withSentences<ActionCtx>(definition));
