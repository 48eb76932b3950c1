import type { CDPSession, Page } from "playwright-core";
import { withBuiltPage } from "./lib/built-page";
import { atMost, best, type Figure, whileScrolling } from "./lib/figures";
import { metric } from "./lib/windows";
import type {} from "./pages/table";

/** Seconds of scrolling; a whole minute for the figure on memory: `BENCH_SECONDS=60`. */
const SECONDS = Number(process.env.BENCH_SECONDS ?? 8);
const RUNS = 8;

async function memory(session: CDPSession) {
  await session.send("HeapProfiler.collectGarbage");
  return metric(session, "JSHeapUsedSize");
}

async function measure(page: Page, session: CDPSession) {
  await page.waitForFunction(() => window.tablePage?.drawnRows() > 0);
  const scroll = (seconds: number, step: number) =>
    page.evaluate((options) => window.tablePage.scroll(...options), [seconds * 1000, step] as const);
  const longestFrame = (step: number) => best(async () => Math.max(...(await scroll(SECONDS / RUNS, step))), RUNS);

  // The first way through the list makes its cells.
  await scroll(SECONDS, 1100);
  const resting = await longestFrame(0);
  const scrolling = await longestFrame(90);
  const work = await best(async () => {
    const start = await metric(session, "TaskDuration");
    const frames = await scroll(SECONDS / RUNS, 90);
    return (((await metric(session, "TaskDuration")) - start) * 1000) / frames.length;
  }, RUNS);
  const filter = await best(async () => {
    await page.evaluate(() => window.tablePage.filter(undefined));
    return page.evaluate(() =>
      window.tablePage.filter({ id: "stage", columnId: "stage", operator: "equals", values: ["Closing"] }),
    );
  }, RUNS);
  await page.evaluate(() => window.tablePage.filter(undefined));
  const before = await memory(session);
  await scroll(SECONDS, 1100);
  const growth = (await memory(session)) / before;
  const drawn = await page.evaluate(() => window.tablePage.drawnRows());
  return [
    { name: "rows in the page, of 10,000", value: String(drawn), goal: "under 60", ok: drawn < 60 },
    whileScrolling(scrolling, resting, 32),
    atMost("scrolling: processor time of a frame", work, 10, { digits: 1 }),
    atMost("new filter until drawn", filter, 100),
    {
      name: `memory after ${SECONDS} s of scrolling, against before`,
      value: `${growth.toFixed(2)} ×`,
      goal: "1.05 ×",
      ok: growth <= 1.05,
    },
  ];
}

/** 10,000 loans in twelve columns, scrolled and filtered in a real window. */
export const run = (): Promise<Figure[]> =>
  withBuiltPage("table", async (page) => {
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    return measure(page, session);
  });
