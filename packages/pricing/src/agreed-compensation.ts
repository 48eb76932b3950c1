import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { states } from "@velto/definitions/us-states";
import type { CompensationTerms } from "./broker-compensation";
import { roundPoints } from "./margin";

export interface Agreement extends CompensationTerms {
  investorNmlsId: string;
  /** Left out when it holds for all teams. */
  teamIdentifier?: string;
  effectiveDate: string;
}

export interface CompensatedLoan extends Pick<PricingInputs, "loanAmount" | "loanPurpose" | "state"> {
  investorNmlsId: string;
  teamIdentifier: string;
  at: number;
}

/** While the loan's purpose is unknown, only an agreement for both purposes counts. */
function coversPurpose({ applyForPurchase, applyForRefinance }: Agreement, { loanPurpose }: CompensatedLoan): boolean {
  if (!loanPurpose) return applyForPurchase && applyForRefinance;
  return loanPurpose === "purchase" ? applyForPurchase : applyForRefinance;
}

const coversState = (agreement: Agreement, { state }: CompensatedLoan): boolean =>
  state ? agreement.states[state.toLowerCase()] === true : states.every((each) => agreement.states[each]);

const covers = (agreement: Agreement, loan: CompensatedLoan): boolean =>
  agreement.investorNmlsId === loan.investorNmlsId &&
  (agreement.teamIdentifier ?? loan.teamIdentifier) === loan.teamIdentifier &&
  Date.parse(agreement.effectiveDate) <= loan.at &&
  coversPurpose(agreement, loan) &&
  coversState(agreement, loan);

/** What an investor pays for a loan, in points: a team's own agreement goes before the others, then the newest. */
export function compensationFor(
  agreements: readonly Agreement[],
  loan: CompensatedLoan,
): { label: string; points: number } | undefined {
  const { loanAmount } = loan;
  const [terms] = agreements
    .filter((agreement) => covers(agreement, loan))
    .toSorted(
      (a, b) =>
        Number(b.teamIdentifier !== undefined) - Number(a.teamIdentifier !== undefined) ||
        Date.parse(b.effectiveDate) - Date.parse(a.effectiveDate),
    );
  if (!terms || !loanAmount) return undefined;
  const { compensation, additionalCompensation = 0, minimumCompensation = 0, maximumCompensation = 0 } = terms;
  const agreed = (loanAmount * compensation) / 100 + additionalCompensation;
  const amount = Math.min(Math.max(agreed, minimumCompensation), maximumCompensation || Infinity);
  return { label: "Broker Compensation", points: roundPoints((amount / loanAmount) * 100) };
}
