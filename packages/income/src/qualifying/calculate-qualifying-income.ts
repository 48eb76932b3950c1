import { calculateEmploymentIncome } from "./employment-income";
import type { IncomeProgram } from "./income-policy";
import type { EmploymentIncomeDraft, QualifyingIncomeResult, SelfEmploymentIncomeDraft } from "./income-types";
import { calculateSelfEmploymentIncome } from "./self-employment-income";

export interface QualifyingIncomeInput<Draft = EmploymentIncomeDraft | SelfEmploymentIncomeDraft> {
  applicationDate?: string;
  /** YYYY-MM-DD. */
  asOfDate: string;
  draft: Draft;
  program: IncomeProgram;
}

/** Monthly income that one employment may count with under an underwriting program. */
export function calculateQualifyingIncome(input: QualifyingIncomeInput): QualifyingIncomeResult {
  const { draft } = input;
  return draft.kind === "employment"
    ? calculateEmploymentIncome({ ...input, draft })
    : calculateSelfEmploymentIncome({ ...input, draft });
}
