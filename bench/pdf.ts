import { withBuiltPage } from "./lib/built-page";
import type {} from "./pages/pdf";

const RUNS = 5;

/** Other programs on the machine only ever add to a figure. */
async function best(measure: () => Promise<number>): Promise<number> {
  const values: number[] = [];
  for (let run = 0; run < RUNS; run++) values.push(await measure());
  return Math.min(...values);
}

const figure = (name: string, value: number, most: number, unit = "ms") => ({
  name,
  value: `${value.toFixed(0)} ${unit}`,
  goal: `at most ${most} ${unit}`,
  ok: value <= most,
});

/** The general viewer with a text of 300 pages. */
export async function run(): Promise<{ name: string; value: string; goal?: string; ok?: boolean }[]> {
  return withBuiltPage("pdf", async (page) => {
    const start = await best(async () => {
      await page.reload();
      return page.evaluate(() => window.pdfPage.start());
    });
    const another = await best(() => page.evaluate(() => window.pdfPage.openAnother()));
    const turns: { milliseconds: number; moved: number }[] = [];
    for (let run = 0; run < RUNS; run++) turns.push(await page.evaluate(() => window.pdfPage.turn()));
    return [
      figure("page 1, the engine's start included", start, 900),
      figure("page 1 in an open viewer", another, 500),
      figure("a page is turned within a frame", Math.min(...turns.map(({ milliseconds }) => milliseconds)), 16),
      figure("how far the page being read moved by it", Math.max(...turns.map(({ moved }) => moved)), 1, "px"),
    ];
  });
}
