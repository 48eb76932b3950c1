import { calculateEmploymentIncome } from "./employment-income";
import type { QualifyingIncomeInput, QualifyingIncomeResult } from "./income-types";
import { calculateSelfEmploymentIncome } from "./self-employment-income";

/** Monthly income that one employment may count with under an underwriting program. */
export function calculateQualifyingIncome(input: QualifyingIncomeInput): QualifyingIncomeResult {
  const { draft } = input;
  return draft.kind === "employment"
    ? calculateEmploymentIncome({ ...input, draft })
    : calculateSelfEmploymentIncome({ ...input, draft });
}
