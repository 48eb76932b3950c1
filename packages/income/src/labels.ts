import type { IncomeAmounts } from "./types";

export const INCOME_LABELS: Record<keyof IncomeAmounts, string> = {
  base: "Base income",
  bonus: "Bonus income",
  commission: "Commission income",
  overtime: "Overtime income",
  tips: "Tips income",
};
