import { dollarsToCents, roundToCent } from "@velto/utils/money";
import { calculateQualifyingIncome } from "./qualifying/calculate-qualifying-income";
import type { IncomeProgram } from "./qualifying/income-policy";
import { withCurrentYears } from "./qualifying/income-years";
import type {
  EmploymentIncomeDraft,
  SelfEmploymentIncomeDraft,
  SelfEmploymentTaxYear,
} from "./qualifying/income-types";

/** Income rows of a job that its calculation writes. All others are entered by hand or came with an import. */
const CONTROLLED_INCOME_TYPES = [
  "Base",
  "Bonus",
  "Commissions",
  "Other",
  "Overtime",
  "SelfEmploymentIncome",
  "TipIncome",
] as const;
export type ControlledIncomeType = (typeof CONTROLLED_INCOME_TYPES)[number];
type Amounts = Partial<Record<ControlledIncomeType, number>>;

export const QUICK_CHECK_KEYS = [
  "Base",
  "Overtime",
  "Bonus",
  "Commissions",
  "Tips",
  "Other",
  "SelfEmploymentIncome",
] as const;
export type QuickCheckKey = (typeof QUICK_CHECK_KEYS)[number];

export interface IncomeCalculation {
  /** The quick check where nothing was chosen. */
  editorMode?: "quick_check" | "calculator" | undefined;
  draft: EmploymentIncomeDraft | SelfEmploymentIncomeDraft;
  /** Dollars a month. */
  quickCheckAmounts: { [Key in QuickCheckKey]?: number | undefined };
}

export interface IncomeCalculationContext {
  calculation: IncomeCalculation;
  /** Null while the loan has no program whose rules are known. */
  program: IncomeProgram | null;
  applicationDate?: string | undefined;
}

const TYPE_OF_COMPONENT: Record<string, ControlledIncomeType> = {
  base: "Base",
  overtime: "Overtime",
  bonus: "Bonus",
  commission: "Commissions",
  tips: "TipIncome",
  self_employment: "SelfEmploymentIncome",
};

const hasAmounts = ({ year: _year, months: _months, ownershipPercent: _share, ...amounts }: SelfEmploymentTaxYear) =>
  Object.values(amounts).some((amount) => amount !== 0);

/** Somebody who lives on commissions, bonuses or tips has no pay rate to enter. */
export const isVariableAlone = ({ payType, payRate, ytd }: EmploymentIncomeDraft): boolean =>
  payType === "commission_only" ||
  (payRate === 0 &&
    ytd.gross > 0 &&
    roundToCent(ytd.gross - ytd.overtime - ytd.bonus - ytd.commission - ytd.tips) <= 0);

/**
 * A salary of nothing, none paid this year, a share of nothing or returns without an amount mean that the member is
 * still filling in the calculator.
 */
function isBegun(draft: IncomeCalculation["draft"]): boolean {
  if (draft.kind === "employment") return draft.ytd.gross === 0 || (draft.payRate === 0 && !isVariableAlone(draft));
  // The latest comes first.
  const latest = draft.taxYears.find(({ months }) => months > 0);
  return latest?.ownershipPercent === 0 || !draft.taxYears.some(hasAmounts);
}

/** Dollars a month of each kind that a job counts with; nothing while they can't be told. `asOfDate` is YYYY-MM-DD. */
export function calculationAmounts(
  { calculation, program, applicationDate }: IncomeCalculationContext,
  asOfDate: string,
): Amounts | undefined {
  const { editorMode = "quick_check", draft, quickCheckAmounts } = calculation;
  if (editorMode === "quick_check") {
    const { Tips: tips = 0, SelfEmploymentIncome: business = 0, ...amounts } = quickCheckAmounts;
    return draft.kind === "self_employment"
      ? { SelfEmploymentIncome: business }
      : { ...(amounts as Amounts), SelfEmploymentIncome: 0, TipIncome: tips };
  }
  if (!program) return undefined;
  const current = withCurrentYears(draft, asOfDate);
  const { components, status } = calculateQualifyingIncome({
    draft: current,
    program,
    asOfDate,
    ...(applicationDate !== undefined && { applicationDate }),
  });
  // A member who opens an empty calculator, or is still filling it in, must not lose the income that is known.
  if (status === "draft" || isBegun(current)) return undefined;
  return Object.fromEntries(components.map(({ type, amount }) => [TYPE_OF_COMPONENT[type], amount]));
}

interface IncomeRow {
  incomeType: { value: string };
  monthlyAmountCents?: number | undefined;
}

/**
 * What a calculation makes of a job's income rows: the first of a kind takes its amount, further ones count nothing, and
 * a kind without a row gets one when it earns something.
 */
export function writeAmounts<Row extends IncomeRow>(rows: readonly Row[], amounts: Amounts) {
  const changed = new Map<Row, number>();
  const added: { type: ControlledIncomeType; monthlyAmountCents: number }[] = [];
  for (const type of CONTROLLED_INCOME_TYPES) {
    const monthlyAmountCents = dollarsToCents(amounts[type] ?? 0);
    const [first, ...others] = rows.filter(({ incomeType }) => incomeType.value === type);
    if (first) changed.set(first, monthlyAmountCents);
    else if (monthlyAmountCents !== 0) added.push({ type, monthlyAmountCents });
    for (const other of others) changed.set(other, 0);
  }
  return { changed, added };
}
