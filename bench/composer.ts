import { withBuiltPage } from "./lib/built-page";

const KEYS = 40;
const RUNS = 8;
/** What a key costs the page's own thread: scripts, styles and layout. */
const WORK = ["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"];

/** Typing in the middle of 10,000 characters with 50 tokens. */
export async function run(): Promise<{ name: string; value: string; goal?: string; ok?: boolean }[]> {
  const cost = await withBuiltPage("composer", async (page) => {
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    const work = async () => {
      const { metrics } = await session.send("Performance.getMetrics");
      return metrics.filter(({ name }) => WORK.includes(name)).reduce((sum, { value }) => sum + value * 1000, 0);
    };
    const field = page.getByRole("textbox", { name: "Message" });
    await field.evaluate((element) => getSelection()?.collapse(element.childNodes[50]!, 100));
    const costs: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const before = await work();
      for (let key = 0; key < KEYS; key++) await page.keyboard.press("x");
      costs.push(((await work()) - before) / KEYS);
    }
    return Math.min(...costs);
  });
  return [
    { name: "a key in 10,000 characters with 50 tokens", value: `${cost.toFixed(1)} ms`, goal: "4 ms", ok: cost <= 4 },
  ];
}
