import type { ScenarioTerms } from "../scenarios/types";
import { type DebtType, MORTGAGES } from "./debt-kinds";

interface Debt {
  type: DebtType;
  balance?: number;
  reportedAs?: string;
}

/**
 * The mortgage that a refinance pays off while nobody has said otherwise: a new first lien takes the old one's place.
 * With a second mortgage or another house it might be that one's. What somebody enters may stand for another house too.
 */
export function replacedMortgage<Row extends Debt>(
  { purpose, lienPriorityType = "FirstLien" }: Pick<ScenarioTerms, "purpose" | "lienPriorityType">,
  debts: readonly Row[],
  { hasOtherHome }: { hasOtherHome: boolean },
): Row | undefined {
  if (purpose?.kind !== "refinance" || lienPriorityType !== "FirstLien" || hasOtherHome) return undefined;
  // A lender that has sold its loan goes on reporting it, with nothing owed.
  const mortgages = debts.filter(({ type, balance }) => MORTGAGES.includes(type) && balance !== 0);
  const [mortgage] = mortgages;
  return mortgages.length === 1 && mortgage?.reportedAs !== undefined ? mortgage : undefined;
}
