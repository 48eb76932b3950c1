import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { formatLoanKey } from "@velto/loan/loan-key";
import { teamByIdentifier } from "../lib/organization/teams";
import { DEFAULT_LIST_DISPLAY_PROPERTIES } from "@velto/loan/views/display";
import { loanWithKey } from "./loans";
import type { Member } from "./people";

type View = Doc<"loanViews">;
type DemoView = Pick<View, "name" | "scope" | "filters" | "icon"> & {
  loanScope?: View["loanScope"];
  loanView?: View["loanView"];
  team?: string;
  table?: View["displayOptions"]["table"];
};

const filter = (field: string, operator: string, ...values: string[]) => ({ id: field, field, operator, values });

const VIEWS: readonly DemoView[] = [
  {
    name: "Hot Purchases",
    scope: "personal",
    loanScope: "assigned",
    filters: [
      filter("loanPurpose", "equals", "purchase"),
      filter("salesMilestone", "is_any_of", "presented", "committed"),
    ],
    icon: { type: "emoji", value: "🔥", title: "Fire" },
  },
  {
    name: "Texas",
    scope: "personal",
    loanScope: "assigned",
    filters: [filter("subjectPropertyState", "equals", "tx")],
    icon: { title: "Layers Three", color: "red" },
  },
  {
    name: "Clear to Close",
    scope: "team",
    team: "LAK",
    loanView: "in-process",
    filters: [filter("stage", "equals", "closing")],
    icon: { type: "emoji", value: "🔑", title: "Key" },
  },
  {
    name: "Stuck in Underwriting",
    scope: "organization",
    loanScope: "organization",
    loanView: "in-process",
    filters: [filter("stage", "equals", "underwriting")],
    icon: { title: "Hourglass", color: "gold" },
    table: { groupBy: "state", orderBy: "updatedAt", direction: "desc" },
  },
];

/** Saved views, favourites and the loans looked at last. */
export async function addDemoWork(ctx: MutationCtx, member: Member, now: number): Promise<void> {
  const { _id: membershipId, orgId } = member;
  const known = await ctx.db
    .query("loanViews")
    .withIndex("by_createdBy", (q) => q.eq("createdBy", membershipId))
    .first();
  if (known) return;
  for (const { team, table, loanView = "all", ...view } of VIEWS) {
    await ctx.db.insert("loanViews", {
      ...view,
      loanView,
      orgId,
      createdBy: membershipId,
      teamId: team ? (await teamByIdentifier(ctx, orgId, team))?._id : undefined,
      displayOptions: { displayProperties: [...DEFAULT_LIST_DISPLAY_PROPERTIES], groupBy: "status", table },
      isTeamDefault: false,
      isArchived: false,
      updatedAt: now,
    });
  }
  for (const key of ["LAK-030", "LAK-018", "LAK-001"]) {
    const loan = await loanWithKey(ctx, orgId, key);
    if (!loan) continue;
    await ctx.db.insert("memberFavorites", {
      membershipId,
      orgId,
      appId: loan._id,
      appIdentifier: formatLoanKey(loan),
      name: loan.borrowerName,
      email: loan.email ?? "",
    });
  }
  const viewed = ["LAK-030", "LAK-018", "LAK-009", "RIV-006", "LAK-022", "LAK-012", "RIV-002", "LAK-001"];
  for (const [index, key] of viewed.entries()) {
    const loan = await loanWithKey(ctx, orgId, key);
    if (!loan) continue;
    const viewedAt = now - (index * 47 + 12) * 60_000;
    await ctx.db.insert("recentlyViewedLoans", { membershipId, loanId: loan._id, viewedAt });
  }
}
