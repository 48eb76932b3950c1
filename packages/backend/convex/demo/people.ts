import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import type { NewRow } from "../lib/rows";
import type { DemoLoan } from "./loanTable";

export type Member = Doc<"organizationMemberships">;

/** What each step of the demonstration works with. */
export interface Demo {
  organization: Doc<"organizations">;
  orgId: Id<"organizations">;
  /** Members by the local part of their e-mail address. The screens show the work of "nora". */
  members: Map<string, Member>;
  /** The time of the demonstration, from which all others are counted. */
  now: number;
}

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

export const WEBSITE = { name: "Website", slug: "website", color: "blue" } as const;

interface DemoSource {
  code: DemoLoan["source"];
  /** The team that gets the source's leads. */
  team: string;
  /** Every duplicate check is on. */
  dedupe?: true;
  fields: Pick<NewRow<"leadProviders">, "name" | "slug" | "color"> & Partial<NewRow<"leadProviders">>;
}

export const DEMO_SOURCES: readonly DemoSource[] = [
  { code: "Web", team: "LAK", fields: WEBSITE },
  { code: "Ref", team: "LAK", fields: { name: "Partner Referral", slug: "partner-referral", color: "green" } },
  {
    code: "HJ",
    team: "RIV",
    fields: { name: "Home Journey", slug: "home-journey", color: "pink", requireApiKey: true },
  },
  {
    code: "RW",
    team: "RIV",
    dedupe: true,
    fields: { name: "Rate Watch", slug: "rate-watch", color: "gold", percent: 60 },
  },
];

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
