import { calculateOneHundredPercentCommission } from "./commission";
import { getCommissionMissingFields, getSalaryAndHourlyMissingFields } from "./missing-fields";
import { calculateSalaryAndHourly } from "./salary-and-hourly";
import type { IncomeCalcInput, IncomeCalcOutcome, IncomeCalcResult } from "./types";

/** Monthly qualifying income of a wage earner, with the arithmetic behind each figure. Never throws for bad input. */
export function runIncomeCalc(input: IncomeCalcInput): IncomeCalcOutcome {
  switch (input._tag) {
    case "SalaryAndHourlyInput":
      return complete("Salary and hourly income", getSalaryAndHourlyMissingFields(input), () =>
        calculateSalaryAndHourly(input),
      );
    case "OneHundredPercentCommissionInput":
      return complete("Commission-only income", getCommissionMissingFields(input), () =>
        calculateOneHundredPercentCommission(input),
      );
    default:
      return {
        _tag: "Failure",
        error: {
          _tag: "UnsupportedIncomeTypeError",
          incomeType: input.kind ?? "unknown",
          message: "The supplied income type is not supported.",
        },
      };
  }
}

function complete(subject: string, missingFields: string[], calculate: () => IncomeCalcResult): IncomeCalcOutcome {
  if (missingFields.length === 0) return { _tag: "Success", result: calculate() };
  const message = `${subject} is missing required information.`;
  return { _tag: "Failure", error: { _tag: "InsufficientInputError", message, missingFields } };
}
