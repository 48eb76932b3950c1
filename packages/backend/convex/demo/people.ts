import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import type { DemoLoan } from "./loanTable";

export type Member = Doc<"organizationMemberships">;

/** By the local part of their addresses; the accounts come from the sign-in service. */
const OFFICERS: Record<DemoLoan["officer"], string> = {
  NC: "nora",
  CO: "caleb",
  PV: "priya",
  MQ: "marisol",
  OT: "owen",
};

const LAKESIDE = ["nora", "imani", "caleb", "owen"];
const RIVERBEND = ["nora", "imani", "priya", "marisol"];

export const DEMO_TEAMS = [
  { identifier: "LAK", name: "Lakeside", icon: { type: "emoji", value: "⛵" }, members: LAKESIDE },
  {
    identifier: "RIV",
    name: "Riverbend",
    icon: { type: "icon", title: "ACTIVITY", color: "blue" },
    members: RIVERBEND,
  },
  {
    identifier: "FHB",
    name: "First Homes",
    icon: { type: "icon", title: "HOME_DOOR", color: "gold" },
    members: ["nora"],
  },
] as const satisfies readonly (Pick<Doc<"teams">, "identifier" | "name" | "icon"> & { members: readonly string[] })[];

export const DEMO_SOURCES = [
  { name: "Website", slug: "website", color: "blue", team: "LAK", code: "Web" },
  { name: "Partner Referral", slug: "partner-referral", color: "green", team: "LAK", code: "Ref" },
  { name: "Home Journey", slug: "home-journey", color: "pink", team: "RIV", code: "HJ", requireApiKey: true },
  { name: "Rate Watch", slug: "rate-watch", color: "gold", team: "RIV", code: "RW", percent: 60, dedupe: true },
] as const;

export const PERSONAL_NUMBERS = { nora: "+16145550101", caleb: "+16145550102", priya: "+16145550103" } as const;

/** Members of an organisation by the local part of their address. */
export async function membersByName(ctx: MutationCtx, orgId: Id<"organizations">): Promise<Map<string, Member>> {
  const members = await ctx.db
    .query("organizationMemberships")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();
  const named = await Promise.all(
    members.map(async (member): Promise<[string, Member]> => {
      const user = await ctx.db.get(member.userId);
      return [user?.email.split("@")[0] ?? "", member];
    }),
  );
  return new Map(named);
}

export function officerOf(members: Map<string, Member>, code: DemoLoan["officer"]): Member | undefined {
  return members.get(OFFICERS[code]);
}
