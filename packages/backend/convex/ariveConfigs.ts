import { parseUrl } from "@velto/utils/parse-url";
import { v } from "convex/values";
import type { Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";

const configOf = ({ db }: QueryCtx, orgId: Id<"organizations">) =>
  db
    .query("ariveConfigs")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .first();

export const getMine = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: async (ctx) => {
    const config = await configOf(ctx, ctx.caller.organization._id);
    // One address serves every company of a deployment that has none of its own.
    const portalUrl = config?.portalUrl ?? process.env.ARIVE_PORTAL;
    return portalUrl ? { portalUrl } : null;
  },
});

/** Where the company's members open ARIVE; the empty text for wherever the deployment says. */
export const setPortal = memberMutation({
  right: "manage",
  args: { portalUrl: v.string() },
  handler: async (ctx, { portalUrl: typed }) => {
    const url = typed.trim();
    if (url && parseUrl(url)?.protocol !== "https:") fail("Enter an address that begins with https://.");
    const portalUrl = url || undefined;
    const orgId = ctx.caller.organization._id;
    const known = await configOf(ctx, orgId);
    if (known) await ctx.db.patch(known._id, { portalUrl });
    else await ctx.db.insert("ariveConfigs", { orgId, portalUrl });
  },
});
