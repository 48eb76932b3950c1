import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import type { NewRow } from "../lib/rows";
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

export const WEBSITE = { name: "Website", slug: "website", color: "blue" } as const;

interface DemoSource {
  code: DemoLoan["source"];
  /** Where its leads go. */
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

/** A drawn face in a few strokes: it travels with every loan of its officer. */
function portrait(ground: string, hair: string, skin: string, clothes: string): string {
  const svg =
    `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 32 32'><path fill='${ground}' d='M0 0h32v32H0z'/>` +
    `<path fill='${hair}' d='M8 23V13a8 8 0 0 1 16 0v10z'/><path fill='${skin}' d='M13 17h6v8h-6z'/>` +
    `<circle cx='16' cy='14' r='5.5' fill='${skin}'/>` +
    `<path fill='${hair}' d='M10 13q6-1 8-5 2 4 4 5l-1-6-5-2-5 2z'/>` +
    `<path fill='${clothes}' d='M5 32q1-8 8-9 3 3 6 0 7 1 8 9z'/></svg>`;
  return `data:image/svg+xml,${svg.replace(/[<>#]/g, encodeURIComponent)}`;
}

export const PORTRAITS = {
  nora: portrait("#cfe3dc", "#5b3a29", "#f0c9a8", "#2f6f5e"),
  priya: portrait("#f1dcc4", "#1f1a1d", "#b97f5a", "#8a3b52"),
} as const;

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
