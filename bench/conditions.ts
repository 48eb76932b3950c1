import { withBuiltPage } from "./lib/built-page";
import { atMost, best } from "./lib/windows";
import type {} from "./pages/conditions";

/** A condition of 200 steps in 50 routes, opened, moved and zoomed in a real window. */
export const run = (): Promise<{ name: string; value: string; goal?: string; ok?: boolean }[]> =>
  withBuiltPage("conditions", async (page) => {
    await page.waitForFunction(() => "conditionsPage" in window);
    const opening = await best(() => page.evaluate(() => window.conditionsPage.open()));
    const longestFrame = (what: "pan" | "zoom" | "rest") =>
      best(async () => Math.max(...(await page.evaluate((each) => window.conditionsPage.turn(each, 2000), what))));
    const resting = await longestFrame("rest");
    // On a busy machine even a page at rest misses frames.
    const frame = (name: string, value: number) => atMost(name, value, Math.max(32, Math.round(2 * resting)));
    return [
      atMost("200 steps in 50 routes until drawn", opening, 150),
      frame("moving: longest frame", await longestFrame("pan")),
      frame("zooming: longest frame", await longestFrame("zoom")),
    ];
  });
