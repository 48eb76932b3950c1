import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { fail } from "../errors";
import { formatLoanKey, type LoanRoute, parseLoanKey, storedLoanNumber } from "@velto/loan/loan-key";
import { findOwnRow, without } from "../rows";

type CallerCtx = QueryCtx & { caller: Caller };

const LOAN_NOT_FOUND = "Loan not found.";

/** Loan officers work their own loans and those of their teams, everybody else on the staff works all. */
export function canOpenLoan({ role, membership, organization, teamIds }: Caller, loan: Doc<"newLoans">): boolean {
  if (loan.orgId !== organization._id || role === "borrower") return false;
  return role !== "loan_officer" || loan.assignedLoanOfficerId === membership._id || teamIds.includes(loan.teamId);
}

/** A loan that the caller may not open counts as missing, so that keys can't be probed. */
function opened(caller: Caller, loan: Doc<"newLoans"> | null): Doc<"newLoans"> {
  return loan && canOpenLoan(caller, loan) ? loan : fail(LOAN_NOT_FOUND);
}

export async function loanByRoute(ctx: CallerCtx, { teamIdentifier, loanNumber }: LoanRoute): Promise<Doc<"newLoans">> {
  const team = await teamByIdentifier(ctx, ctx.caller.organization._id, teamIdentifier);
  const loan =
    team &&
    (await ctx.db
      .query("newLoans")
      .withIndex("by_teamId_loanNumber", (q) => q.eq("teamId", team._id).eq("loanNumber", storedLoanNumber(loanNumber)))
      .unique());
  return opened(ctx.caller, loan);
}

export function loanByKey(ctx: CallerCtx, loanKey: string): Promise<Doc<"newLoans">> {
  return loanByRoute(ctx, parseLoanKey(loanKey) ?? fail(LOAN_NOT_FOUND));
}

export async function loanById(ctx: CallerCtx, id: string): Promise<Doc<"newLoans">> {
  return opened(ctx.caller, await findOwnRow(ctx, "newLoans", id));
}

export function teamByIdentifier(ctx: QueryCtx, orgId: Id<"organizations">, identifier: string) {
  return ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId).eq("identifier", identifier))
    .unique();
}

/** The organisation's oldest team. */
export async function firstTeam(ctx: CallerCtx): Promise<Doc<"teams">> {
  const teams = await teamsOf(ctx, ctx.caller.organization._id);
  return teams[0] ?? fail("Create a team first.");
}

/** New loans go to their source's team, else to the organisation's first one. */
export async function teamForSource(ctx: CallerCtx, source: Doc<"leadProviders">): Promise<Doc<"teams">> {
  return (source.defaultTeamId && (await ctx.db.get(source.defaultTeamId))) ?? firstTeam(ctx);
}

export async function teamsOf(ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"teams">[]> {
  const teams = await ctx.db
    .query("teams")
    .withIndex("by_orgId_identifier", (q) => q.eq("orgId", orgId))
    .collect();
  return teams.sort((a, b) => a._creationTime - b._creationTime);
}

/** A loan as screens receive it. */
export function loanRecord(loan: Doc<"newLoans">) {
  return { ...without(loan, "searchText", "ariveExport"), identifier: formatLoanKey(loan) };
}
