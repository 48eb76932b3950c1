import { addCalendarDays } from "@velto/utils/calendar-date";
import { resolveAnticipatedClosingDate } from "../closing-date";
import type { ScenarioTerms } from "../scenarios/types";
import { deriveLoanHousingCharges } from "./housing-charges";
import type { LoanHousingCosts } from "./housing-costs";
import type { FeeCharge, FeeEstimate } from "./types";

interface BilledLoan {
  anticipatedClosingDate?: string;
  timezone?: string;
}

interface Bill {
  amountCents: number;
  /** Counted from the month of the first payment, whose month is 0. */
  month: number;
}

/** Bills that come so soon after the closing are paid there. */
const PAID_AT_CLOSING_DAYS = 60;
/** What lenders may hold beyond the bills. */
const CUSHION_MONTHS = 2;
const YEAR = 12;

const monthOf = (date: string) => Number(date.slice(0, 4)) * YEAR + Number(date.slice(5, 7));

/** Taxes fall due on the same days each year. */
function nextDue(dueDate: string, closing: string): string {
  const inYear = `${closing.slice(0, 4)}${dueDate.slice(4)}`;
  return inYear >= closing ? inYear : `${Number(closing.slice(0, 4)) + 1}${dueDate.slice(4)}`;
}

/** The deposit at closing with which a twelfth of the year's bills a month always suffices. */
function neededAtStart(bills: readonly Bill[]): number {
  const monthly = bills.reduce((sum, { amountCents }) => sum + amountCents, 0) / YEAR;
  const months = Array.from({ length: YEAR }, (_, month) => month);
  const balances = months.map((month) =>
    bills.reduce((left, bill) => (bill.month <= month ? left - bill.amountCents : left), monthly * (month + 1)),
  );
  return Math.max(0, -Math.min(...balances)) + monthly * CUSHION_MONTHS;
}

const charge = (name: string, kind: string, type: string, section: string, payee: string): FeeCharge => ({
  name,
  item: { kind, type: { value: type } },
  paidTo: { value: payee },
  section,
});
const ESCROW = "InitialEscrowPaymentAtClosing";
const CHARGES = {
  "prepaid:propertyTax": charge("Prepaid Property Tax", "prepaid", "PropertyTax", "Prepaids", "ThirdPartyProvider"),
  "escrow:aggregateAdjustment": charge("Aggregate Adjustment", "escrow", "AggregateAdjustment", ESCROW, "Lender"),
};

const estimate = (chargeKey: keyof typeof CHARGES, amountCents: number): FeeEstimate => ({
  chargeKey,
  amountCents: Math.round(amountCents),
  source: "estimate",
  charge: CHARGES[chargeKey],
});

/**
 * Insurance, taxes and deposits of a closing. Where the loan file says when each tax bill falls due, the deposit is what
 * these bills need in place of three months, and those that come right after the closing are paid there.
 */
export function housingChargesOf(
  scenario: Parameters<typeof deriveLoanHousingCharges>[0] & Pick<ScenarioTerms, "lienPriorityType">,
  housing: Parameters<typeof deriveLoanHousingCharges>[1],
  costs: Pick<LoanHousingCosts, "propertyTaxInstallments"> | undefined,
  loan: BilledLoan,
  at: number,
): ReturnType<typeof deriveLoanHousingCharges> {
  // On a second lien: the first mortgage's escrow account pays them.
  if (scenario.lienPriorityType === "SecondLien") return { charges: [], warnings: [] };
  const derived = deriveLoanHousingCharges(scenario, housing);
  const installments = costs?.propertyTaxInstallments ?? [];
  const dated = installments.flatMap(({ amountCents, dueDate }) => (dueDate ? [{ amountCents, dueDate }] : []));
  if (dated.length === 0 || dated.length < installments.length) return derived;

  const closing = resolveAnticipatedClosingDate(loan, at);
  // Interest is paid at the closing up to the end of its month, and afterwards a month late.
  const firstPayment = monthOf(closing) + 2;
  const paidUntil = addCalendarDays(closing, PAID_AT_CLOSING_DAYS);
  const due = dated.map(({ amountCents, dueDate }) => ({ amountCents, date: nextDue(dueDate, closing) }));
  const isPaid = ({ date }: { date: string }) => date <= paidUntil;
  const prepaid = due.filter(isPaid).reduce((sum, { amountCents }) => sum + amountCents, 0);
  const taxes = due.map((bill) => ({
    amountCents: bill.amountCents,
    month: monthOf(bill.date) - firstPayment + (isPaid(bill) ? YEAR : 0),
  }));

  const taxDeposit = Math.round(neededAtStart(taxes));
  const charges = derived.charges.map((each) =>
    each.chargeKey === "escrow:propertyTax" ? { ...each, amountCents: taxDeposit } : each,
  );
  if (prepaid > 0) charges.push(estimate("prepaid:propertyTax", prepaid));
  const insured = charges.find(({ chargeKey }) => chargeKey === "escrow:homeownersInsurance");
  // In a purchase the first year of insurance is paid at closing. When a refinanced home's policy ends isn't on record.
  if (insured && scenario.purpose?.kind === "purchase") {
    const renewal = {
      amountCents: housing.monthlyInsurance * 100 * YEAR,
      month: monthOf(closing) + YEAR - firstPayment,
    };
    const together = neededAtStart([...taxes, renewal]);
    // One account needs less than two: the cushion of one pays the bills of the other.
    const adjustment = Math.min(0, together - taxDeposit - insured.amountCents);
    charges.push(estimate("escrow:aggregateAdjustment", adjustment));
  }
  return { ...derived, charges };
}
