import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { fail } from "../errors";

export function teamByIdentifier(ctx: QueryCtx, orgId: Id<"organizations">, identifier: string) {
  return ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId).eq("identifier", identifier))
    .unique();
}

/** The organisation's oldest team. */
export async function firstTeam(ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"teams">> {
  const teams = await teamsOf(ctx, orgId);
  return teams[0] ?? fail("Create a team first.");
}

/** New loans go to their source's team, else to the organisation's first one. */
export async function teamForSource(ctx: QueryCtx, source: Doc<"leadProviders">): Promise<Doc<"teams">> {
  return (source.defaultTeamId && (await ctx.db.get(source.defaultTeamId))) ?? firstTeam(ctx, source.orgId);
}

export async function teamsOf(ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"teams">[]> {
  const teams = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
    .collect();
  return teams.sort((a, b) => a._creationTime - b._creationTime);
}
