/*
 * Reads what a product is from the title of its grid, falling back on the sheet and header cell
 * where the title names no agency. The provider is settled first because the high-balance flag
 * depends on it. The resulting specs drive both the structural and the guideline rules, so a
 * misread title changes which loans fit.
 */
import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { type UwmGrid, uwmGrids } from "./uwm-grids";

export interface UwmProductSpec extends UwmGrid {
  readonly provider: NonNullable<PricingInputs["programProvider"]>;
  readonly elite: boolean;
  readonly highBalance: boolean;
  /** Whole years, both inclusive. */
  readonly minimumTerm: number;
  readonly maximumTerm: number;
  readonly rateType: "fixed" | "arm";
  readonly armFixedMonths?: number;
}

/**
 * Only the number before the slash is kept: "7/6" gives 7 years, stored as 84 months.
 */
const ARM_PERIOD = /(\d+)\/[16]/;
const TERM_RANGE = /(\d+)-(\d+) YEAR/i;
const SINGLE_TERM = /(\d+)\s*(?:YEAR|YR)/i;

/** The sheet states a product's terms in its title only. */
function readGrid(grid: UwmGrid): UwmProductSpec {
  const { title } = grid;
  const provider = readProvider(grid);
  const armYears = ARM_PERIOD.exec(title)?.[1];
  const range = TERM_RANGE.exec(title);
  // A title without a term counts as 30 years. On "20-30 YEAR" this pattern finds 30, which is why
  // the range takes precedence below.
  const single = Number(SINGLE_TERM.exec(title)?.[1] ?? 30);
  return {
    ...grid,
    provider,
    elite: /ELITE/i.test(title),
    highBalance: provider !== "other" && /HIGH BALANCE|\bJUMBO\b/i.test(title),
    minimumTerm: range ? Number(range[1]) : single,
    maximumTerm: range ? Number(range[2]) : single,
    ...(armYears ? { rateType: "arm", armFixedMonths: Number(armYears) * 12 } : { rateType: "fixed" }),
  };
}

/**
 * The order decides: an agency named in the title wins over the sheet, so an FHA title on the
 * "Jumbo" sheet is still FHA. Word boundaries keep "VA" from matching inside a longer word.
 */
function readProvider({ title, sheet, header }: UwmGrid): UwmProductSpec["provider"] {
  if (/\bFHA\b/i.test(title)) return "fha";
  if (/\bVA\b/i.test(title)) return "va";
  if (/\bUSDA\b/i.test(title)) return "usda";
  if (sheet === "Jumbo") return "other";
  // The home equity lines stand among the non-QM grids.
  if (sheet === "Jumbo (2)" && header !== "D12" && header !== "L12") return "nonQm";
  return "conventional";
}

export const UWM_PRODUCT_SPECS: readonly UwmProductSpec[] = uwmGrids.map(readGrid);
