import { withBuiltPage } from "./lib/built-page";
import { atMost, best, type Figure } from "./lib/figures";
import type {} from "./pages/pdf";

const RUNS = 5;

/** The general viewer with a text of 300 pages. */
export async function run(): Promise<Figure[]> {
  return withBuiltPage("pdf", async (page) => {
    const start = await best(async () => {
      await page.reload();
      return page.evaluate(() => window.pdfPage.start());
    });
    const another = await best(() => page.evaluate(() => window.pdfPage.openAnother()));
    const turns: { milliseconds: number; moved: number }[] = [];
    for (let run = 0; run < RUNS; run++) turns.push(await page.evaluate(() => window.pdfPage.turn()));
    return [
      atMost("page 1, the engine's start included", start, 900),
      atMost("page 1 in an open viewer", another, 500),
      atMost("a page is turned within a frame", Math.min(...turns.map(({ milliseconds }) => milliseconds)), 16),
      atMost("how far the page being read moved by it", Math.max(...turns.map(({ moved }) => moved)), 1, {
        unit: "px",
      }),
    ];
  });
}
