import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import type { Doc } from "../../_generated/dataModel";
import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { present } from "@velto/utils/present";
import { centsToDollars, roundToCent } from "@velto/utils/money";
import { known, month, signedCents } from "./facts";
import type { NewRow } from "../rows";

type Borrower = Mismo34Loan["borrowers"][number];
type Income = Borrower["incomes"][number];

const OWNERSHIP_TYPES = ["GreaterThanOrEqualTo25Percent", "LessThan25Percent"] as const;

export function importedEmployment(employer: Borrower["employers"][number]) {
  const endDate = month(employer.endDate);
  return {
    employerName: employer.fullName,
    positionDescription: employer.positionDescription,
    startDate: month(employer.startDate),
    endDate,
    employmentStatusType:
      known(["Current", "Previous"] as const, employer.status) ?? (endDate ? "Previous" : ("Current" as const)),
    selfEmployedIndicator: employer.isSelfEmployment || undefined,
    isMainJob: employer.classification === "Primary" || undefined,
    isSpecialRelationship: employer.isSpecialRelationship,
    ownershipInterestType: known(OWNERSHIP_TYPES, employer.ownershipInterestType),
    isForeignIncome: employer.isForeignIncome,
    isSeasonalIncome: employer.isSeasonalIncome,
  } satisfies Partial<NewRow<"loanEmployments">>;
}

type Employer = Borrower["employers"][number];

/** What its incomes name it by. Files with a single employer often leave the label out. */
export const labelOf = ({ sourceLabel, sourcePath }: Employer): string | undefined => sourceLabel ?? sourcePath;

const ALLOWANCE = /^Military(?!BasePay)/;

const isFromJob = ({ employmentIncomeIndicator, incomeType = "" }: Income): boolean =>
  employmentIncomeIndicator ?? (Object.hasOwn(QUICK_CHECK_KEYS, incomeType) && incomeType !== "Other");

/** What somebody's own business pays them stands in its tax returns with its profit: by itself it would count twice. */
const isWage = (incomeType: string) => Object.hasOwn(PAY, incomeType) && incomeType !== "Other";

const totalOf = (incomes: readonly Income[]) =>
  incomes.reduce((total, { monthlyTotalAmount = 0 }) => total + monthlyTotalAmount, 0);

/** Cents that are lost when a year is divided by twelve. */
const ROUNDING = 1;

/**
 * The file's incomes, each with the label of the employer who pays it. Files name the employer only where there are several,
 * or never. A total may stand beside its items, above some of them, or in their place: it brings what they leave out.
 */
export function incomesOf({ employers, incomes, militaryEntitlementsAmount = 0 }: Borrower): Income[] {
  const current = employers.filter(({ status, endDate }) => (status ? status === "Current" : !endDate));
  const only = current.length === 1 ? labelOf(current[0]!) : undefined;
  const businesses = employers.filter(({ isSelfEmployment }) => isSelfEmployment).map(labelOf);
  const listed = incomes.map((income) => {
    if (!isFromJob(income)) return income;
    const { employerLabel = only, incomeType = "" } = income;
    const isOwnPay = employerLabel !== undefined && businesses.includes(employerLabel) && isWage(incomeType);
    return { ...income, employerLabel, ...(isOwnPay && { incomeType: "SelfEmploymentIncome" }) };
  });
  const allowances =
    militaryEntitlementsAmount - totalOf(listed.filter(({ incomeType = "" }) => ALLOWANCE.test(incomeType)));
  if (allowances >= ROUNDING)
    listed.push(
      jobIncome(only, { incomeType: "Other", incomeTypeOtherDescription: "Military Entitlements", amount: allowances }),
    );
  let unnamed = totalOf(listed.filter((income) => isFromJob(income) && !income.employerLabel));
  const left = employers.flatMap((employer) => {
    const { monthlyIncomeAmount: total, isSelfEmployment } = employer;
    if (!total) return [];
    const items = listed.filter(({ employerLabel }) => employerLabel === labelOf(employer));
    const missing = total - totalOf(items);
    const found = current.includes(employer) ? Math.min(unnamed, Math.max(0, missing)) : 0;
    unnamed -= found;
    const amount = missing - found;
    // A loss is stated as such where nothing else is.
    if (amount < ROUNDING && !(amount < 0 && items.length === 0)) return [];
    const kind = isSelfEmployment ? "SelfEmploymentIncome" : items.length === 0 ? "Base" : "Other";
    return jobIncome(labelOf(employer), { incomeType: kind, amount });
  });
  return [...listed, ...left];
}

function jobIncome(
  employerLabel: string | undefined,
  { amount, ...type }: { incomeType: string; incomeTypeOtherDescription?: string; amount: number },
): Income {
  return {
    sourceLabel: undefined,
    sourcePath: undefined,
    employerLabel,
    incomeTypeOtherDescription: undefined,
    ...type,
    employmentIncomeIndicator: true,
    monthlyTotalAmount: amount,
  };
}

const INCOME_TYPES = valuesOf(mismo.IncomeBase);

export function importedIncome({ incomeType, incomeTypeOtherDescription, monthlyTotalAmount }: Income) {
  // Stored in the standard's own spelling.
  const value = known(INCOME_TYPES, incomeType === "AccessoryUnitIncome" ? "AccessoryUnitIincome" : incomeType);
  const description = incomeTypeOtherDescription ?? (value ? undefined : incomeType);
  return {
    incomeType: present({ value: value ?? "Other", description: description === "Other" ? undefined : description }),
    monthlyAmountCents: signedCents(monthlyTotalAmount),
  } satisfies Partial<NewRow<"loanIncomes">>;
}

const PAY = {
  Base: "Base",
  Overtime: "Overtime",
  Bonus: "Bonus",
  Commissions: "Commissions",
  TipIncome: "Tips",
  Other: "Other",
} as const;
const PROFIT = { SelfEmploymentIncome: "SelfEmploymentIncome" } as const;
const QUICK_CHECK_KEYS = { ...PAY, ...PROFIT };

const kindIn = <Kind extends string>(kinds: Readonly<Record<Kind, string>>, income: Income) =>
  known(Object.keys(kinds) as Kind[], importedIncome(income).incomeType.value);

type Job = ReturnType<typeof importedEmployment>;

/**
 * Whether the page of its job shows an income. Others, as a soldier's pay, are stored apart from the job: its page
 * couldn't correct them, and its first edit would remove them or count them twice.
 */
export function isShownWithJob(income: Income, { employmentStatusType, selfEmployedIndicator }: Job): boolean {
  const kinds: Readonly<Record<string, string>> = selfEmployedIndicator ? PROFIT : PAY;
  return employmentStatusType === "Previous" || kindIn(kinds, income) !== undefined;
}

/** What the job's quick check shows, so that its first edit keeps the other amounts of the file. */
export function quickCheckAmounts(incomes: Income[]): Doc<"loanIncomeCalculations">["quickCheckAmounts"] {
  const amounts: Doc<"loanIncomeCalculations">["quickCheckAmounts"] = {};
  for (const income of incomes) {
    const type = kindIn(QUICK_CHECK_KEYS, income);
    const amount = centsToDollars(signedCents(income.monthlyTotalAmount));
    if (type && amount !== undefined)
      amounts[QUICK_CHECK_KEYS[type]] = roundToCent((amounts[QUICK_CHECK_KEYS[type]] ?? 0) + amount);
  }
  return amounts;
}
