import { countedPayment, MORTGAGES } from "@velto/loan/debts/debt-kinds";
import { replacedMortgage } from "@velto/loan/debts/replaced-mortgage";
import { homesUnderLiens, isPaidBySale, isSold } from "@velto/loan/houses/homes-under-liens";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { rowsOfLoan } from "../rows";

export type LiabilityInScenario = Doc<"loanLiabilities"> & {
  isBeingPaidOff: boolean;
  isExcluded: boolean;
  /** The payment isn't known: a share of the balance stands in. */
  isPaymentAssumed: boolean;
  /** The house that secures the debt: as a member has said, or the only possible one. */
  homeId: Id<"loanProperties"> | undefined;
  /** Another house might secure it as well: a member has to say. */
  isHomeAssumed: boolean;
  /** That house, another one than the loan's own, is being sold. */
  isHomeSold: boolean;
  /** Paid off, it costs the borrowers no cash. */
  isPaidBySale: boolean;
};

export const liabilitiesOf = (ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Doc<"loanLiabilities">[]> =>
  rowsOfLoan(ctx, "loanLiabilities", loanId);

/** A loan's debts, oldest first, with what one of its scenarios does about them. */
export async function liabilitiesIn(
  ctx: QueryCtx,
  { _id: loanId, subjectPropertyId }: Doc<"newLoans">,
  scenario: Doc<"loanScenarios"> | null,
): Promise<LiabilityInScenario[]> {
  const [liabilities, choices, properties] = await Promise.all([
    liabilitiesOf(ctx, loanId),
    scenario
      ? ctx.db
          .query("loanLiabilityChoices")
          .withIndex("by_scenarioId", (q) => q.eq("scenarioId", scenario._id))
          .collect()
      : [],
    rowsOfLoan(ctx, "loanProperties", loanId),
  ]);
  const hasOtherHome = properties.some(({ _id }) => _id !== subjectPropertyId);
  const replaced = scenario ? replacedMortgage(scenario, liabilities, { hasOtherHome }) : undefined;
  const chosen = new Map(choices.map((choice) => [choice.liabilityId, choice]));
  const rows = liabilities.map((liability) => {
    const choice = chosen.get(liability._id);
    const isBeingPaidOff = choice?.isBeingPaidOff ?? liability === replaced;
    const monthlyPayment = countedPayment(liability, scenario ?? {});
    const isPaymentAssumed = monthlyPayment !== liability.monthlyPayment;
    return {
      ...liability,
      monthlyPayment,
      isPaymentAssumed,
      isBeingPaidOff,
      // What is paid off at closing is owed no longer.
      isExcluded: isBeingPaidOff || (choice?.isExcluded ?? false),
    };
  });
  const purpose = scenario?.purpose;
  const { homes, assumed } = homesUnderLiens(rows, { houses: properties, subjectPropertyId, purpose });
  const mortgages = rows.filter((row) => MORTGAGES.includes(row.type) && row.balance !== 0 && !row.closesWithLoan);
  return rows.map((row) => {
    const home = homes.get(row);
    // Nobody sells a home whose mortgage goes on: what else it secures is paid off in cash. A lien that names no home
    // goes with any that is sold.
    const beside = row.propertyId ? mortgages.filter((each) => each !== row && homes.get(each) === home) : mortgages;
    const isGoingOn = beside.length > 0 && !beside.some(({ isBeingPaidOff }) => isBeingPaidOff);
    const isHomeSold = home !== undefined && home._id !== subjectPropertyId && isSold(home);
    const lien = { ...row, isHomeSold, ...(isGoingOn && { isHomeKept: true }) };
    return { ...lien, homeId: home?._id, isHomeAssumed: assumed.has(row), isPaidBySale: isPaidBySale(lien, purpose) };
  });
}
