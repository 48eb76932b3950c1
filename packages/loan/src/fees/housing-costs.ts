import { isCalendarDate } from "@velto/utils/calendar-date";
import { dollarsToCents } from "@velto/utils/money";
import { present } from "@velto/utils/present";
import { RuleError } from "@velto/utils/rule-error";

type CostFrequency = "annual" | "semiannual" | "quarterly" | "monthly";

/** Months that one payment covers. */
export const monthsPerPeriod: Record<CostFrequency, number> = { annual: 12, semiannual: 6, quarterly: 3, monthly: 1 };

export type HousingCostKey =
  | "propertyTax"
  | "homeownersInsurance"
  | "associationDues"
  | "floodInsurance"
  | "supplementalInsurance"
  | "groundRent"
  | "leaseholdPayments"
  | "maintenance"
  | "other";

export interface HousingCostEntry {
  amountCents: number;
  frequency: CostFrequency;
}

export type HousingCosts = Partial<Record<HousingCostKey, HousingCostEntry>>;

/** May be a fraction of a cent. */
export const monthlyAmountCents = ({ amountCents, frequency }: HousingCostEntry): number =>
  amountCents / monthsPerPeriod[frequency];

/** A scenario's own costs lie over those of the property. */
export function resolveHousingCosts(costs: HousingCosts = {}, overrides: HousingCosts = {}): HousingCosts {
  const present = Object.entries(overrides).filter(([, entry]) => entry !== undefined && entry !== null);
  return { ...costs, ...Object.fromEntries(present) };
}

interface TaxInstallment {
  id: string;
  amountCents: number;
  dueDate?: string;
}

/** What the loan file knows of taxes and insurance. While installments exist, the annual tax is their sum. */
export interface LoanHousingCosts {
  propertyTaxPaymentFrequency?: string;
  annualPropertyTaxAmountCents?: number | null;
  propertyTaxInstallments?: TaxInstallment[];
  annualInsuranceAmountCents?: number | null;
  insuranceProvider?: string | null;
  insuranceRenewalDate?: string | null;
}

export interface LoanHousingCostsUpdate {
  propertyTaxPaymentFrequency?: string;
  annualPropertyTaxAmountCents?: number | null;
  annualInsuranceAmountCents?: number | null;
  insuranceProvider?: string | null;
  insuranceRenewalDate?: string | null;
  taxInstallment?: { id: string; amountCents?: number; dueDate?: string | null; create?: boolean };
  removeTaxInstallmentId?: string;
}

interface PropertyCosts {
  annualPropertyTaxes?: number | null;
  annualHoi?: number | null;
}

const inCents = (dollars: number | null | undefined) => (dollars === null ? null : dollarsToCents(dollars));

/** The property keeps its yearly taxes and insurance in dollars, the loan in cents. */
export const costsOfProperty = ({
  annualPropertyTaxes,
  annualHoi,
}: PropertyCosts): Pick<LoanHousingCosts, "annualPropertyTaxAmountCents" | "annualInsuranceAmountCents"> =>
  present({
    annualPropertyTaxAmountCents: inCents(annualPropertyTaxes),
    annualInsuranceAmountCents: inCents(annualHoi),
  });

const MAXIMUM_INSTALLMENTS = 24;

/** The record after an edit. Page and backend run the same rules, so that a shown value is the stored one. */
export function updateLoanHousingCosts(
  previous: LoanHousingCosts | undefined,
  update: LoanHousingCostsUpdate,
): LoanHousingCosts {
  const { taxInstallment, removeTaxInstallmentId } = update;
  checkAmount(update.annualPropertyTaxAmountCents);
  checkAmount(update.annualInsuranceAmountCents);
  checkAmount(taxInstallment?.amountCents);
  checkDate(update.insuranceRenewalDate);
  checkDate(taxInstallment?.dueDate);
  if (update.insuranceProvider && update.insuranceProvider.length > 200)
    throw new RuleError("Provider name is too long");

  const next: LoanHousingCosts = { ...previous };
  if (update.propertyTaxPaymentFrequency !== undefined)
    next.propertyTaxPaymentFrequency = update.propertyTaxPaymentFrequency;
  if (update.insuranceProvider !== undefined) next.insuranceProvider = update.insuranceProvider?.trim() || null;
  if (update.insuranceRenewalDate !== undefined) next.insuranceRenewalDate = update.insuranceRenewalDate;
  if (update.annualInsuranceAmountCents !== undefined)
    next.annualInsuranceAmountCents = update.annualInsuranceAmountCents;

  if (taxInstallment && removeTaxInstallmentId !== undefined)
    throw new RuleError("Edit or remove one installment at a time");
  let installments = previous?.propertyTaxInstallments ?? [];
  if (taxInstallment) {
    const edited = editInstallment(installments, taxInstallment, previous?.annualPropertyTaxAmountCents);
    if (!edited) return next;
    installments = edited;
  }
  if (removeTaxInstallmentId !== undefined)
    installments = installments.filter((installment) => installment.id !== removeTaxInstallmentId);
  if (installments.length > MAXIMUM_INSTALLMENTS)
    throw new RuleError("An annual schedule supports up to 24 installments");

  if (update.annualPropertyTaxAmountCents !== undefined) {
    if (installments.length > 0) throw new RuleError("Edit the tax installments to change the annual amount");
    next.annualPropertyTaxAmountCents = update.annualPropertyTaxAmountCents;
  }
  if (installments.length > 0) {
    const sum = installments.reduce((total, installment) => total + installment.amountCents, 0);
    if (!Number.isSafeInteger(sum)) throw new RuleError("Annual property tax amount is too large");
    next.annualPropertyTaxAmountCents = sum;
    next.propertyTaxInstallments = installments;
  } else delete next.propertyTaxInstallments;
  return next;
}

/**
 * The list with the edit, or nothing when the installment was removed meanwhile and must not come back. The first
 * installment takes over the annual amount, unless it brings one of its own.
 */
function editInstallment(
  installments: TaxInstallment[],
  edit: NonNullable<LoanHousingCostsUpdate["taxInstallment"]>,
  annualAmountCents: number | null | undefined,
): TaxInstallment[] | undefined {
  if (edit.id.length < 1 || edit.id.length > 100) throw new RuleError("Invalid installment");
  const existing = installments.find((installment) => installment.id === edit.id);
  if (!existing && edit.create === false) return;
  const dueDate = edit.dueDate === undefined ? existing?.dueDate : (edit.dueDate ?? undefined);
  const beginning = installments.length === 0 ? (annualAmountCents ?? 0) : 0;
  const installment: TaxInstallment = {
    id: edit.id,
    amountCents: edit.amountCents ?? existing?.amountCents ?? beginning,
    ...(dueDate !== undefined && { dueDate }),
  };
  return existing
    ? installments.map((current) => (current === existing ? installment : current))
    : [...installments, installment];
}

function checkAmount(amount: number | null | undefined): void {
  if (amount !== undefined && amount !== null && (!Number.isSafeInteger(amount) || amount < 0))
    throw new RuleError("Enter a nonnegative amount with at most 2 decimal places");
}

function checkDate(date: string | null | undefined): void {
  if (date !== undefined && date !== null && !isCalendarDate(date)) throw new RuleError("Enter a valid date");
}
