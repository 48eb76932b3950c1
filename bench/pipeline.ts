import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, best, type Figure } from "./lib/figures";
import { clickUntil } from "./lib/windows";

const SCROLL_SECONDS = 3;

const heading = (text: string) =>
  `document.querySelector("[data-slot=loan-group]")?.dataset.groupId.startsWith("${text}")`;

async function measureTabs(page: Page): Promise<number> {
  return best(async (run) => {
    const [tab, group] = run % 2 ? (["All", "contactSortAt"] as const) : (["In-Process", "pipelineStatus"] as const);
    return clickUntil(page, page.getByRole("tab", { name: new RegExp(`^${tab}`) }), heading(group));
  });
}

async function measureFilter(page: Page): Promise<number> {
  const inStage = `[...document.querySelectorAll("[data-loan-id]")].every((row) => row.querySelector("[aria-label=Closing]"))`;
  return best(async () => {
    await page.getByRole("button", { name: "Add filter" }).first().click();
    await page.getByRole("menuitem", { name: "Loan Stage" }).hover();
    const time = await clickUntil(page, page.getByRole("menuitem", { name: "Closing", exact: true }), inStage);
    await page.getByRole("button", { name: "Clear all filters" }).click();
    await page.waitForFunction(`!(${inStage})`);
    return time;
  });
}

async function measureGrouping(page: Page): Promise<number> {
  await page.getByRole("button", { name: "Display options" }).click();
  const time = await best(async (run) => {
    const [label, group] = run % 2 ? (["Status", "state"] as const) : (["Loan Stage", "stage"] as const);
    await page.getByRole("combobox", { name: "Group by" }).click();
    return clickUntil(page, page.getByRole("option", { name: label, exact: true }), heading(group));
  });
  await page.getByRole("button", { name: "Use view defaults" }).click();
  await page.keyboard.press("Escape");
  return time;
}

/** Frames of a list in which every loan has been loaded. */
async function measureScrolling(page: Page): Promise<{ loans: number; frames: number[] }> {
  return page.evaluate(async (duration) => {
    const list = document.querySelector("[data-loan-id]")!.closest("[data-slot=scroll-area-viewport]")!;
    const frame = () => new Promise<number>(requestAnimationFrame);
    while (list.querySelector("output[aria-label='Loading loans']")) {
      list.scrollTop = list.scrollHeight;
      await frame();
    }
    const longest: number[] = [];
    for (let run = 0; run < 5; run++) {
      let last = await frame();
      const end = last + duration;
      let worst = 0;
      while (last < end) {
        list.scrollTop -= 90;
        const now = await frame();
        worst = Math.max(worst, now - last);
        last = now;
      }
      longest.push(worst);
    }
    return { loans: Math.round(list.scrollHeight / 44), frames: longest };
  }, SCROLL_SECONDS * 1000);
}

/** From a colleague's click until the loan shows its new officer here. */
async function measureColleague(here: Page, there: Page): Promise<number> {
  await there.getByRole("link", { name: "Loans", exact: true }).first().click();
  const id = await here.locator("[data-loan-id]").first().getAttribute("data-loan-id");
  const row = `[data-loan-id="${id}"]`;
  return best(async (run) => {
    const officer = run % 2 ? "Caleb Ostrander" : "Imani Dufresne";
    await there.locator(row).hover();
    await there.locator(row).getByRole("checkbox").click();
    await there.getByRole("button", { name: "1 Selected" }).click();
    await there.getByRole("menuitem", { name: "Reassign" }).hover();
    const choice = there.getByRole("menuitem", { name: officer });
    await choice.hover();
    const seen = here.evaluate(
      async ([selector, name]) => {
        while (!document.querySelector(`${selector} [aria-label="${name}"]`)) await new Promise(requestAnimationFrame);
        return performance.timeOrigin + performance.now();
      },
      [row, officer] as const,
    );
    const clicked = await choice.evaluate((element) => {
      const time = performance.timeOrigin + performance.now();
      (element as HTMLElement).click();
      return time;
    });
    const time = (await seen) - clicked;
    await there.getByRole("button", { name: "1 Selected" }).waitFor({ state: "detached" });
    return time;
  });
}

/** The loan lists of an organisation with 10,000 loans, in the program's real windows. */
export async function run(): Promise<Figure[]> {
  const first = new Program();
  let second: Program | undefined;
  try {
    await first.start("--demo", "large");
    second = await first.colleague();
    const page = await first.signIn("admin");
    const other = await second.signIn("admin");
    for (const each of [page, other]) await each.locator("[data-loan-id]").first().waitFor({ timeout: 60_000 });

    await page.getByRole("link", { name: "Loans", exact: true }).first().click();
    await page.getByRole("tab", { name: /^All/ }).waitFor();
    const tabs = await measureTabs(page);
    const filter = await measureFilter(page);
    const grouping = await measureGrouping(page);
    await page.getByRole("tab", { name: /^All/ }).click();
    const live = await measureColleague(page, other);
    const { loans, frames } = await measureScrolling(page);
    return [
      atMost("first rows after the click on a tab", tabs, 100),
      atMost("new filter until its rows are there", filter, 150),
      atMost("new grouping until its rows are there", grouping, 150),
      atMost("a colleague's change until it shows", live, 50),
      atMost(`longest frame while ${loans} loans scroll`, Math.min(...frames), 32),
    ];
  } finally {
    await second?.remove();
    await first.remove();
  }
}
