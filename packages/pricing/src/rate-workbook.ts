import { LOCALE } from "@velto/utils/locale";
import { RuleError } from "@velto/utils/rule-error";
import Papa from "papaparse";
import { INVESTORS } from "./investor-products";
import { ROCKET_PRODUCT_SPECS } from "./investors/rocket-pro/rocket-specs";
import { uwmGrids } from "./investors/uwm/uwm-grids";
import { ADJUSTMENT, adjustmentLines, WAIVER, type RateSheet, readRateSheet, writeRateSheet } from "./rate-sheet";
import type { RateOffer } from "./shelf";

// Two investors publish their prices as workbooks: a grid for each product, with a row for each rate and a column for
// each lock period.

type Cell = string | number | boolean | Date | null | undefined;

export interface Worksheet {
  sheet: string;
  data: Cell[][];
}

/** Where a product's prices stand. Rows and columns count from 0. */
interface Grid {
  productId: string;
  sheet: string;
  title: string;
  /** The title's place; without one it is found by its words. */
  at?: { row: number; column: number; lastRow: number };
}

const UWM: readonly Grid[] = uwmGrids
  .filter(({ supported }) => supported)
  .map(({ key, sheet, title, header, lastRow }) => ({
    productId: `uwm:${key}`,
    sheet,
    title,
    at: { row: Number(header.slice(1)) - 1, column: header.charCodeAt(0) - 65, lastRow: lastRow - 1 },
  }));

const ROCKET: readonly Grid[] = ROCKET_PRODUCT_SPECS.map(({ key, sheet, heading }) => ({
  productId: `rocket_pro:${key}`,
  sheet,
  title: heading,
}));

/** The investors that publish workbooks, by their number in the national register. */
const LAYOUTS: Readonly<Record<string, { grids: readonly Grid[]; lockDays: readonly number[] } | undefined>> = {
  [INVESTORS.uwm.nmlsId]: { grids: UWM, lockDays: [15, 30, 45] },
  [INVESTORS.rocket_pro.nmlsId]: { grids: ROCKET, lockDays: [15, 30, 45, 60] },
};

/** The sheet with an investor's adjustments for score, share of the value and use, where a workbook has one. */
const ADJUSTMENTS = "Adjustments";

const words = (cell: Cell) =>
  typeof cell === "string"
    ? cell
        .replaceAll(/[\s–-]+/g, " ")
        .trim()
        .toLowerCase()
    : "";

/** "(0.250)" is below zero, as accountants write it. */
function numberIn(cell: Cell): number | undefined {
  if (typeof cell === "number") return cell;
  const [, open, digits] = /^(\()?\s*(-?\d*\.?\d+)\s*%?\s*\)?$/.exec(typeof cell === "string" ? cell.trim() : "") ?? [];
  return digits === undefined ? undefined : Number(digits) * (open ? -1 : 1);
}

const tidy = (value: number) => Number(value.toFixed(6));

/** Cells that show percent hold a share of one. */
const rateIn = (cell: Cell): number | undefined => {
  const rate = numberIn(cell);
  return rate === undefined || rate <= 0 ? undefined : tidy(rate < 1 ? rate * 100 : rate);
};

/** Some investors name what a loan costs in points, others the price that they pay for a hundred dollars of it. */
const costIn = (cell: Cell): number | undefined => {
  const price = numberIn(cell);
  return price === undefined ? undefined : tidy(price > 50 ? 100 - price : price);
};

function placeOf({ title, at }: Grid, data: Cell[][]): { row: number; column: number; lastRow: number } | undefined {
  const isTitle = (cell: Cell) => words(cell) === words(title);
  if (at) return [at.row, at.row - 1].some((row) => isTitle(data[row]?.[at.column])) ? at : undefined;
  const row = data.findIndex((cells) => cells.some(isTitle));
  return row === -1 ? undefined : { row, column: data[row]!.findIndex(isTitle), lastRow: data.length - 1 };
}

const lockIn = (cell: Cell): number => Number(/^(\d+)[ -]*days?\b/.exec(words(cell))?.[1] ?? Number.NaN);

/** The prices below a title, up to the first row that doesn't begin with a rate. */
function offersIn(grid: Grid, lockDays: readonly number[], data: Cell[][]): RateOffer[] {
  const place = placeOf(grid, data);
  if (!place) return [];
  const { row, column, lastRow } = place;
  const rows = data.slice(row, lastRow + 1).map((cells) => cells.slice(column));
  const first = rows.findIndex(([rate]) => rateIn(rate) !== undefined);
  if (first === -1) return [];
  const titled = rows.slice(0, first).find((cells) => !Number.isNaN(lockIn(cells[1]))) ?? [];
  const locks = lockDays.map((days, index) => (titled.length > 0 ? lockIn(titled[index + 1]) : days));
  const end = rows.findIndex(([rate], index) => index > first && rateIn(rate) === undefined);
  return rows.slice(first, end === -1 ? undefined : end).flatMap(([rate, ...prices]) =>
    locks.flatMap((days, index) => {
      const costPoints = costIn(prices[index]);
      return Number.isNaN(days) || costPoints === undefined
        ? []
        : [{ lockDays: days, ratePercent: rateIn(rate)!, costPoints }];
    }),
  );
}

const HOUR = 3_600_000;
const inNewYork = (options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(LOCALE, { timeZone: "America/New_York", ...options });
const clock = inNewYork({ hour: "2-digit", hourCycle: "h23" });
const moment = inNewYork({ dateStyle: "short", timeStyle: "short" });

/** The instant at which clocks in New York show this time. */
function instantOf(shown: number): number {
  const winter = shown + 5 * HOUR;
  return Number(clock.format(winter)) === new Date(shown).getUTCHours() ? winter : winter - HOUR;
}

const DATE = /\b(\d{1,2})\/(\d{1,2})\/(\d{2}|\d{4})\b(?:,?\s+(\d{1,2}):(\d{2})\s*([ap])m?)?/i;

function timeIn(cell: Cell): number | undefined {
  if (cell instanceof Date) return instantOf(cell.getTime());
  const [, month, day, year, hour = "12", minute = "00", half = "a"] =
    DATE.exec(typeof cell === "string" ? cell.replaceAll(/\s/g, " ") : "") ?? [];
  if (year === undefined) return undefined;
  const hours = (Number(hour) % 12) + (half.toLowerCase() === "p" ? 12 : 0);
  return instantOf(Date.UTC(2000 + (Number(year) % 100), Number(month) - 1, Number(day), hours, Number(minute)));
}

/** As far down as the heads of these sheets go. */
const HEAD_ROWS = 12;

function effectiveAt(workbook: readonly Worksheet[]): number {
  for (const { data } of workbook)
    for (const cell of data.slice(0, HEAD_ROWS).flat()) {
      const time = timeIn(cell);
      if (time !== undefined) return time;
    }
  throw new RuleError("The rate sheet doesn't say since when it holds.");
}

/**
 * A workbook as its investor publishes it. A product whose title isn't at its place is left out, and never gets another
 * one's prices.
 */
export function readRateWorkbook(workbook: readonly Worksheet[], investorNmlsId: string): RateSheet {
  const layout = LAYOUTS[investorNmlsId];
  if (!layout) throw new RuleError("This investor's workbooks can't be read yet.");
  const sheets = new Map(workbook.map(({ sheet, data }) => [words(sheet), data]));
  const read = layout.grids.map((grid) => ({
    productId: grid.productId,
    offers: offersIn(grid, layout.lockDays, sheets.get(words(grid.sheet)) ?? []),
  }));
  const products = read.filter(({ offers }) => offers.length > 0);
  const [, ...adjustments] = sheets.get(words(ADJUSTMENTS)) ?? [];
  const text = writeRateSheet({ investorNmlsId, effectiveAt: effectiveAt(workbook), products });
  const lines = Papa.unparse(
    adjustments.map(([productId, ...cells]) =>
      words(cells[0]) === WAIVER ? [WAIVER, productId] : [ADJUSTMENT, productId, ...cells.map((cell) => cell ?? "")],
    ),
  );
  const skippedProducts = read.filter(({ offers }) => offers.length === 0).map(({ productId }) => productId);
  const sheet = readRateSheet(`${text}${lines}`, investorNmlsId);
  return skippedProducts.length > 0 ? { ...sheet, skippedProducts } : sheet;
}

/** Writes the same layout; undefined for investors without workbooks. */
export function writeRateWorkbook({ investorNmlsId, effectiveAt: time, products }: RateSheet): Worksheet[] | undefined {
  const layout = LAYOUTS[investorNmlsId];
  if (!layout) return undefined;
  const sheets = new Map<string, Cell[][]>();
  for (const grid of layout.grids) {
    const data = sheets.get(grid.sheet) ?? [[`Rates Effective ${moment.format(time)} ET`]];
    sheets.set(grid.sheet, data);
    const { offers = [] } = products.find(({ productId }) => productId === grid.productId) ?? {};
    const { row, column, lastRow } = grid.at ?? { row: data.length + 1, column: 0, lastRow: Infinity };
    const rates = [...new Set(offers.map(({ ratePercent }) => ratePercent))];
    const costOf = (rate: number, days: number) =>
      offers.find(({ ratePercent, lockDays }) => ratePercent === rate && lockDays === days)?.costPoints;
    const rows: Cell[][] = [
      [grid.title, ...layout.lockDays.map((days) => `${days} Days`)],
      ...rates.map((rate) => [rate, ...layout.lockDays.map((days) => costOf(rate, days))]),
    ];
    for (const [index, cells] of rows.slice(0, lastRow - row + 1).entries()) {
      while (data.length <= row + index) data.push([]);
      for (const [place, cell] of cells.entries()) data[row + index]![column + place] = cell;
    }
  }
  const head = "Product,Purpose,Occupancy,Units,Score From,Score To,LTV Above,LTV To,Points,Label,Only".split(",");
  const adjustments = adjustmentLines(products).map(([kind, productId, ...cells]) =>
    kind === WAIVER ? [productId, WAIVER] : [productId, ...cells],
  );
  return [
    ...[...sheets].map(([sheet, data]) => ({ sheet, data })),
    { sheet: ADJUSTMENTS, data: [head, ...adjustments] },
  ];
}
