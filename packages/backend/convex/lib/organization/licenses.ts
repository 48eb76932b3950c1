import { HOLDERS } from "@velto/definitions/rights";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { runningRunsOf } from "../loan/sequenceRuns";
import { newLead } from "../notifications/officerNews";
import { notify } from "../notifications/notify";
import type { LoanChange } from "../triggers";

type Member = Doc<"organizationMemberships">;

/**
 * An officer who offers terms needs the license of the property's state (12 U.S.C. 5103). An empty list counts as every
 * state.
 */
export function hasLicenseFor({ licensedStates = [] }: Pick<Member, "licensedStates">, state = ""): boolean {
  return !state || licensedStates.length === 0 || licensedStates.includes(state.toLowerCase());
}

/** The loan's officer, where the property stands in a state for which they have no license. */
export async function unlicensedOfficer(ctx: QueryCtx, loan: Doc<"newLoans">): Promise<Member | undefined> {
  const officer = loan.assignedLoanOfficerId && (await ctx.db.get(loan.assignedLoanOfficerId));
  return officer && !hasLicenseFor(officer, loan.subjectPropertyState) ? officer : undefined;
}

/** Where the home stands may become known, and the officer change, after sequences have begun: these wait from then on. */
export async function checkLicense(ctx: MutationCtx, { oldLoan, newLoan }: LoanChange): Promise<void> {
  if (!oldLoan || !newLoan) return;
  const isSameOfficer = oldLoan.assignedLoanOfficerId === newLoan.assignedLoanOfficerId;
  if (isSameOfficer && oldLoan.subjectPropertyState === newLoan.subjectPropertyState) return;
  if ((await runningRunsOf(ctx, newLoan._id)).length > 0) await tellOfMissingLicense(ctx, newLoan);
}

/** Nothing leaves by itself to such a lead: a manager has to find an officer who may work it. */
export async function tellOfMissingLicense(ctx: MutationCtx, loan: Doc<"newLoans">): Promise<void> {
  const officer = await unlicensedOfficer(ctx, loan);
  if (!officer) return;
  // Many loans may change hands at once: never look through all members.
  const managers = HOLDERS.manage.map((role) =>
    ctx.db
      .query("organizationMemberships")
      .withIndex("by_orgId_role_isRemoved", (q) => q.eq("orgId", loan.orgId).eq("role", role).eq("isRemoved", false))
      .collect(),
  );
  await notify(ctx, {
    membershipIds: (await Promise.all(managers)).flat().map(({ _id }) => _id),
    payload: { ...newLead(loan), unlicensed: officer.fullName },
    subjectId: "leads without a license",
    loan,
  });
}
