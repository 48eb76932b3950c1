import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { demoSubmissions } from "./demo/findings";
import { membersByName } from "./demo/people";
import { demoStepsOf } from "./demo/steps";
import { fail } from "./lib/errors";
import { internalAction, internalMutation, internalQuery } from "./lib/functions";
import { organizationByAuthId } from "./lib/organization/mirrorRows";

const vDemo = { organizationAuthId: v.string(), size: literals("demo", "large", "empty") };

const noteOf = (ctx: QueryCtx, orgId: Id<"organizations">, name: string) =>
  ctx.db
    .query("demoSteps")
    .withIndex("by_orgId_name", (q) => q.eq("orgId", orgId).eq("name", name))
    .unique();

/** Called at every start: runs the steps that the organisation hasn't had yet. */
export const create = internalAction({
  args: vDemo,
  handler: async (ctx, demo): Promise<null> => {
    const open: string[] = await ctx.runQuery(internal.demo.openSteps, demo);
    const now = Date.now();
    for (const [index, name] of open.entries()) {
      const prepared: unknown = await demoStepsOf[demo.size][name]?.prepare?.(ctx, now, demo.organizationAuthId);
      await ctx.runMutation(internal.demo.runStep, { ...demo, name, now, prepared });
      if (index % 10 === 9) console.log(`Demo data: ${index + 1} of ${open.length} steps`);
    }
    return null;
  },
});

export const openSteps = internalQuery({
  args: vDemo,
  handler: async (ctx, { organizationAuthId, size }) => {
    const organization = await organizationByAuthId(ctx, organizationAuthId);
    if (!organization) fail("This organization hasn't arrived yet.");
    const open: string[] = [];
    for (const name of Object.keys(demoStepsOf[size]))
      if (!(await noteOf(ctx, organization._id, name))) open.push(name);
    return open;
  },
});

export const runStep = internalMutation({
  args: { ...vDemo, name: v.string(), now: v.number(), prepared: v.optional(v.any()) },
  handler: async (ctx, { organizationAuthId, size, name, now, prepared }) => {
    const organization = await organizationByAuthId(ctx, organizationAuthId);
    const step = demoStepsOf[size][name];
    if (!organization || !step || (await noteOf(ctx, organization._id, name))) return;
    const orgId = organization._id;
    const members = await membersByName(ctx, orgId);
    await step.run(ctx, { organization, orgId, members, now }, prepared as never);
    await ctx.db.insert("demoSteps", { orgId, name });
  },
});

/** The loans for which findings are drawn, as the agencies would be told of them. */
export const submissions = internalQuery({
  args: { organizationAuthId: v.string(), index: v.number() },
  handler: async (ctx, { organizationAuthId, index }) => {
    const organization = await organizationByAuthId(ctx, organizationAuthId);
    return organization ? demoSubmissions(ctx, organization._id, index) : [];
  },
});
