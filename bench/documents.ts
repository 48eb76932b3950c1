import { withBuiltPage } from "./lib/built-page";
import { atMost, best, type Figure, whileScrolling } from "./lib/figures";
import type {} from "./pages/documents";

/** A loan's documents: files of 300 pages in the open viewer. */
export async function run(): Promise<Figure[]> {
  return withBuiltPage("documents", async (page) => {
    const size = await page.evaluate(() => window.documentsPage.prepare());
    const scan = await best(() => page.evaluate(() => window.documentsPage.open("scan")));
    const text = await best(() => page.evaluate(() => window.documentsPage.open("text")));
    const photo = await best(() => page.evaluate(() => window.documentsPage.open("photo")), 3);
    const largePhoto = await best(() => page.evaluate(() => window.documentsPage.open("largePhoto")), 3);
    await page.evaluate(() => window.documentsPage.open("text"));
    const searches: { first: number; all: number }[] = [];
    for (const word of ["sheet", "memo", "income"])
      searches.push(await page.evaluate((wanted) => window.documentsPage.search(wanted), word));
    const longestFrame = (step: number) => best(() => page.evaluate((by) => window.documentsPage.scroll(by), step));
    const resting = await longestFrame(0);
    const scrolling = await longestFrame(60);
    return [
      atMost("page 1 of a text", text, 500),
      atMost(`page 1 of a scan of ${(size / 1e6).toFixed(0)} MB`, scan, 1500),
      atMost("a photo on a page of its own size, against the same on a letter page", largePhoto / photo, 1.5, {
        unit: "x",
        digits: 2,
      }),
      atMost("a search's first hits", Math.min(...searches.map(({ first }) => first)), 300),
      atMost("a search over all pages", Math.min(...searches.map(({ all }) => all)), 1500),
      whileScrolling(scrolling, resting, 50),
    ];
  });
}
