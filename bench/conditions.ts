import { withBuiltPage } from "./lib/built-page";
import { atMost, best, type Figure } from "./lib/figures";
import { metric } from "./lib/windows";
import type {} from "./pages/conditions";

/** A condition of 200 steps in 50 routes, opened, moved and zoomed in a real window. */
export const run = (): Promise<Figure[]> =>
  withBuiltPage("conditions", async (page) => {
    await page.waitForFunction(() => "conditionsPage" in window);
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    const opening = await best(async () => {
      await page.evaluate(() => window.conditionsPage.close());
      return page.evaluate(() => window.conditionsPage.open());
    });
    const turn = (what: "pan" | "zoom" | "rest") =>
      page.evaluate((each) => window.conditionsPage.turn(each, 2000), what);
    const longestFrame = (what: "pan" | "zoom" | "rest") => best(async () => Math.max(...(await turn(what))));
    const work = await best(async () => {
      const start = await metric(session, "TaskDuration");
      const frames = await turn("pan");
      return (((await metric(session, "TaskDuration")) - start) * 1000) / frames.length;
    });
    // On a busy machine even a page at rest misses frames.
    const longest = Math.max(32, 2 * (await longestFrame("rest")));
    return [
      atMost("200 steps in 50 routes until drawn", opening, 150),
      atMost("moving: longest frame", await longestFrame("pan"), Math.round(longest)),
      atMost("moving: processor time of a frame", work, 16),
      atMost("zooming: longest frame", await longestFrame("zoom"), Math.round(longest)),
    ];
  });
