import { expect, test } from "vitest";
import { readRateWorkbook, type Worksheet, writeRateWorkbook } from "./rate-workbook";

/** The investors' layouts, with the cells that differ from day to day and between the two. */
const uwm = (cells: Record<string, string | number | Date>): Worksheet[] => {
  const data: Worksheet["data"] = Array.from({ length: 60 }, () => Array.from({ length: 17 }, () => null));
  for (const [name, cell] of Object.entries(cells)) {
    const [, column = "", row = ""] = /^([A-Z])(\d+)$/.exec(name) ?? [];
    data[Number(row) - 1]![column.charCodeAt(0) - 65] = cell;
  }
  return [
    { sheet: "Cover", data: [] },
    { sheet: "CONV ", data },
  ];
};

test("a product's prices are found at its title, in points or as prices, by the clocks of New York", () => {
  const sheet = readRateWorkbook(
    uwm({
      ...{
        B2: "Rates effective: 7/14/2026 9:30 AM",
        B14: "Elite 21–30  Year",
        F14: "ELITE 16-20 YEAR",
        J14: "NEW THING",
      },
      // Shown as percent, a rate is a share of one.
      ...{ B15: 0.065, C15: "(0.250)", D15: -0.125, B16: 0.06625, C16: 99.5, E16: 101 },
      ...{ F15: "6.375%", G15: 0, F16: "Adjustments", F17: 6.5, G17: 1 },
      ...{ J15: 5, K15: 0 },
    }),
    "3038",
  );
  expect(new Date(sheet.effectiveAt).toISOString()).toBe("2026-07-14T13:30:00.000Z");
  const offer = (lockDays: number, ratePercent: number, costPoints: number) => ({ lockDays, ratePercent, costPoints });
  expect(sheet.products).toEqual([
    {
      productId: "uwm:elite-fixed-21-30",
      offers: [offer(15, 6.5, -0.25), offer(30, 6.5, -0.125), offer(15, 6.625, 0.5), offer(45, 6.625, -1)],
    },
    { productId: "uwm:elite-fixed-16-20-year", offers: [offer(15, 6.375, 0)] },
  ]);
  expect(sheet.skippedProducts).toContain("uwm:elite-fixed-11-15-year");
});

test.each([
  ["rocket_pro:a30", "3030"],
  ["uwm:conf-conv-21-30-year", "3038"],
])("what is laid out for %s comes back", (productId, investorNmlsId) => {
  const offers = [6.5, 6.625].flatMap((ratePercent) =>
    [15, 30, 45].map((lockDays) => ({ lockDays, ratePercent, costPoints: ratePercent - 6.5 })),
  );
  const adjustments = [{ label: "Score", costPoints: 1.5, purpose: "refi" as const, scoreFrom: 640, ltvAbove: 60 }];
  const sheet = { investorNmlsId, effectiveAt: Date.UTC(2026, 2, 10), products: [{ productId, offers, adjustments }] };
  expect(readRateWorkbook(writeRateWorkbook(sheet)!, investorNmlsId)).toMatchObject(sheet);
});

test("a workbook without a date, or of nobody whose layout is known, is refused", () => {
  const offers = { B14: "ELITE 21-30 YEAR", B15: 6.5, C15: 0 };
  expect(() => readRateWorkbook(uwm(offers), "3038")).toThrow("since when it holds");
  expect(() => readRateWorkbook(uwm({ B2: new Date(0) }), "3038")).toThrow("known product");
  expect(() => readRateWorkbook(uwm(offers), "3013")).toThrow("can't be read yet");
});
