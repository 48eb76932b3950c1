import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import type { Doc } from "../../_generated/dataModel";
import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { present } from "@velto/utils/present";
import { date, known, signedCents, usd } from "./facts";
import type { NewRow } from "../rows";

type Borrower = Mismo34Loan["borrowers"][number];
type Income = Borrower["incomes"][number];

export function importedEmployment(employer: Borrower["employers"][number]) {
  const endDate = date(employer.endDate);
  return {
    employerName: employer.fullName,
    positionDescription: employer.positionDescription,
    startDate: date(employer.startDate),
    endDate,
    employmentStatusType:
      known(["Current", "Previous"] as const, employer.status) ?? (endDate ? "Previous" : ("Current" as const)),
    selfEmployedIndicator: employer.isSelfEmployment,
  } satisfies Partial<NewRow<"loanEmployments">>;
}

type Employer = Borrower["employers"][number];

/** What its incomes name it by. Files with a single employer often leave the label out. */
export const labelOf = ({ sourceLabel, sourcePath }: Employer): string | undefined => sourceLabel ?? sourcePath;

/**
 * The file's incomes, each with the label of the employer who pays it. Some files name the employer only where there are
 * several, and some state what a job or a business earns with the job alone.
 */
export function incomesOf({ employers, incomes }: Borrower): Income[] {
  const current = employers.filter(({ status, endDate }) => (status ? status === "Current" : !endDate));
  const only = current.length === 1 ? labelOf(current[0]!) : undefined;
  const listed = incomes.map((income) =>
    income.employmentIncomeIndicator ? { ...income, employerLabel: income.employerLabel ?? only } : income,
  );
  const stated = current.flatMap((employer) => {
    const { sourcePath, monthlyIncomeAmount: amount, isSelfEmployment } = employer;
    const employerLabel = labelOf(employer);
    const isListed = (income: Income) => income.employerLabel === employerLabel || income.monthlyTotalAmount === amount;
    if (amount === undefined || listed.some(isListed)) return [];
    return {
      sourceLabel: undefined,
      sourcePath,
      employerLabel,
      incomeType: isSelfEmployment ? "SelfEmploymentIncome" : "Base",
      incomeTypeOtherDescription: undefined,
      employmentIncomeIndicator: true,
      monthlyTotalAmount: amount,
    };
  });
  return [...listed, ...stated];
}

const INCOME_TYPES = valuesOf(mismo.IncomeBase);

export function importedIncome({ incomeType, incomeTypeOtherDescription, monthlyTotalAmount }: Income) {
  // Stored in the standard's own spelling.
  const value = known(INCOME_TYPES, incomeType === "AccessoryUnitIncome" ? "AccessoryUnitIincome" : incomeType);
  return {
    incomeType: present({
      value: value ?? "Other",
      description: incomeTypeOtherDescription ?? (value ? undefined : incomeType),
    }),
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
 * Whether the page of its job shows an income. Others, as a soldier's pay or the wages from one's own business, stand by
 * themselves: nobody could correct them there, and the job's first edit would take them away or count them twice.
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
    const amount = usd(income.monthlyTotalAmount);
    if (type && amount !== undefined)
      amounts[QUICK_CHECK_KEYS[type]] = usd((amounts[QUICK_CHECK_KEYS[type]] ?? 0) + amount);
  }
  return amounts;
}
