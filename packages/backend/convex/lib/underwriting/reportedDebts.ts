import { countedPayment } from "@velto/loan/debts/debt-kinds";
import { jointAccounts, knownDebts } from "@velto/loan/debts/reported-accounts";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import type { CreditReport } from "../../partners/credit";
import { liabilitiesOf } from "../loan/liabilities";

/**
 * Adds the accounts of a report that the loan doesn't know yet. What somebody has entered or corrected is better known
 * than the report's, and stays. `ordered` are the people of the order in its order, null for whoever isn't on the loan
 * any more or isn't named in the report.
 */
export async function addReportedDebts(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  tradelines: CreditReport["tradelines"],
  ordered: readonly (Id<"loanPeople"> | null)[],
): Promise<void> {
  const accounts = jointAccounts(
    tradelines.flatMap(({ borrower, ...account }) => {
      const owner = ordered[borrower];
      return owner ? [{ ...account, borrowerIds: [owner] }] : [];
    }),
  );
  const known = knownDebts(await liabilitiesOf(ctx, loan._id), accounts);
  for (const [index, account] of accounts.entries()) {
    const reportedAs = account.accountId ?? "";
    const debt = known[index];
    if (debt) {
      const borrowerIds = [...new Set([...debt.borrowerIds, ...account.borrowerIds])];
      await ctx.db.patch(debt._id, { reportedAs, borrowerIds });
    } else
      await ctx.db.insert("loanLiabilities", {
        ...account,
        monthlyPayment: countedPayment(account),
        reportedAs,
        orgId: loan.orgId,
        loanId: loan._id,
        entityIds: [],
      });
  }
}
