import type { Doc } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { fileUrl } from "./lib/files/files";
import { memberQuery, type MemberQueryCtx } from "./lib/functions";

export function settingsOf(
  ctx: QueryCtx,
  orgId: Doc<"organizations">["_id"],
): Promise<Doc<"marketingSettings"> | null> {
  return ctx.db
    .query("marketingSettings")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .unique();
}

async function logoUrl(ctx: MemberQueryCtx, field: "squareLogoStorageKey" | "textLogoStorageKey") {
  const key = (await settingsOf(ctx, ctx.caller.organization._id))?.[field];
  return key ? fileUrl(ctx, key) : null;
}

export const getMine = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: (ctx) => settingsOf(ctx, ctx.caller.organization._id),
});

export const getSquareLogoUrl = memberQuery({
  anyRole: true,
  args: {},
  handler: (ctx) => logoUrl(ctx, "squareLogoStorageKey"),
});

export const getTextLogoUrl = memberQuery({
  anyRole: true,
  args: {},
  handler: (ctx) => logoUrl(ctx, "textLogoStorageKey"),
});
