import type { PriceAdjustment } from "@velto/pricing/price-adjustments";

// What Fannie Mae and Freddie Mac charge for the risk of a loan since May 2023, in points, for terms above 15 years.

interface Grid {
  /** The upper ends of the columns' LTV ranges. Only the last one may be open. */
  ltvTo: readonly (number | undefined)[];
  /** From the best scores down. */
  points: readonly (readonly number[])[];
}

const SCORES_FROM = [780, 760, 740, 720, 700, 680, 660, 640, undefined];

const BY_PURPOSE: Record<NonNullable<PriceAdjustment["purpose"]>, Grid> = {
  purchase: {
    ltvTo: [60, 70, 75, 80, 85, 90, 95, undefined],
    points: [
      [0, 0, 0, 0.375, 0.375, 0.25, 0.25, 0.125],
      [0, 0, 0.25, 0.625, 0.625, 0.5, 0.5, 0.25],
      [0, 0.125, 0.375, 0.875, 1, 0.75, 0.625, 0.5],
      [0, 0.25, 0.75, 1.25, 1.25, 1, 0.875, 0.75],
      [0, 0.375, 0.875, 1.375, 1.5, 1.25, 1.125, 0.875],
      [0, 0.625, 1.125, 1.75, 1.875, 1.5, 1.375, 1.125],
      [0, 0.75, 1.375, 1.875, 2.125, 1.75, 1.625, 1.25],
      [0, 1.125, 1.5, 2.25, 2.5, 2, 1.875, 1.5],
      [0.125, 1.5, 2.125, 2.75, 2.875, 2.625, 2.25, 1.75],
    ],
  },
  refi: {
    ltvTo: [60, 70, 75, 80, 85, 90, 95, undefined],
    points: [
      [0, 0, 0.125, 0.5, 0.625, 0.5, 0.375, 0.375],
      [0, 0.125, 0.375, 0.875, 1, 0.75, 0.625, 0.625],
      [0, 0.25, 0.75, 1.125, 1.375, 1.125, 1, 1],
      [0, 0.5, 1, 1.625, 1.75, 1.5, 1.25, 1.25],
      [0, 0.625, 1.25, 1.875, 2.125, 1.75, 1.625, 1.625],
      [0, 0.875, 1.625, 2.25, 2.5, 2.125, 1.75, 1.75],
      [0.125, 1.125, 1.875, 2.5, 3, 2.375, 2.125, 2.125],
      [0.25, 1.375, 2.125, 2.875, 3.375, 2.875, 2.5, 2.5],
      [0.375, 1.75, 2.5, 3.5, 3.875, 3.625, 2.5, 2.5],
    ],
  },
  refiCashOut: {
    ltvTo: [30, 60, 70, 75, undefined],
    points: [
      [0.375, 0.375, 0.625, 0.875, 1.375],
      [0.375, 0.375, 0.875, 1.25, 1.875],
      [0.375, 0.375, 1, 1.625, 2.375],
      [0.375, 0.5, 1.375, 2, 2.75],
      [0.375, 0.5, 1.625, 2.625, 3.25],
      [0.375, 0.625, 2, 2.875, 3.75],
      [0.375, 0.875, 2.75, 4, 4.75],
      [0.375, 1.375, 3.125, 4.625, 5.125],
      [0.375, 1.375, 3.375, 4.875, 5.125],
    ],
  },
};

/** Surcharges that don't depend on the score. */
const row = (...points: number[]): Grid => ({ ltvTo: [60, 70, 75, 80, undefined], points: [points] });
const NOT_LIVED_IN = row(1.125, 1.625, 2.125, 3.375, 4.125);
const CONDO = row(0, 0.125, 0.125, 0.75, 0.75);
const UNITS = row(0, 0.375, 0.375, 0.625, 0.625);
const HIGH_BALANCE = row(0.5, 0.75, 0.75, 1, 1);
const HIGH_BALANCE_CASH_OUT = row(1.25, 1.5, 1.5, 1.75);
const SECOND_LIEN: Grid = {
  ltvTo: [60, 70, 75, 80, 95, undefined],
  points: [[0.625, 0.625, 0.625, 0.875, 1.125, 1.875]],
};

const linesOf = ({ ltvTo, points }: Grid, common: Omit<PriceAdjustment, "costPoints">) =>
  points.flatMap((row, line) =>
    row.flatMap((costPoints, column): PriceAdjustment[] => {
      if (costPoints === 0) return [];
      const scores =
        points.length === 1
          ? {}
          : { scoreFrom: SCORES_FROM[line], scoreTo: line > 0 ? SCORES_FROM[line - 1]! - 1 : undefined };
      return [{ ...common, ...scores, costPoints, ltvAbove: ltvTo[column - 1], ltvTo: ltvTo[column] }];
    }),
  );

export const AGENCY_ADJUSTMENTS: readonly PriceAdjustment[] = [
  ...(["purchase", "refi", "refiCashOut"] as const).flatMap((purpose) =>
    linesOf(BY_PURPOSE[purpose], { purpose, label: "Score & LTV" }),
  ),
  ...linesOf(NOT_LIVED_IN, { occupancy: "secondary", label: "Second Home" }),
  ...linesOf(NOT_LIVED_IN, { occupancy: "investment", label: "Investment Property" }),
  ...linesOf(CONDO, { only: "condo", label: "Condo" }),
  ...[2, 3, 4].flatMap((units) => linesOf(UNITS, { units, label: `${units} Units` })),
  ...(["purchase", "refi"] as const).flatMap((purpose) =>
    linesOf(HIGH_BALANCE, { purpose, only: "highBalance", label: "High Balance" }),
  ),
  ...linesOf(HIGH_BALANCE_CASH_OUT, { purpose: "refiCashOut", only: "highBalance", label: "High Balance" }),
  ...linesOf(SECOND_LIEN, { only: "secondLien", label: "Second Mortgage" }),
];
