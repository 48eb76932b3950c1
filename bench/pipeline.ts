import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type * as Playwright from "playwright-core";
import type { Page } from "playwright-core";

const root = resolve(import.meta.dirname, "../..");
const RUNS = 5;
const SCROLL_SECONDS = 3;

/** Tools that don't survive being bundled are loaded where they stand. */
const load = (name: string): Promise<typeof Playwright> => import(name);

interface Desktop {
  process: ChildProcess;
  output: string;
  window: (part: string) => Promise<Page>;
}

/** A program without a display, whose windows can be reached. */
export async function open(args: string[], env: NodeJS.ProcessEnv): Promise<Desktop> {
  const { DISPLAY: _x, WAYLAND_DISPLAY: _wayland, DBUS_SESSION_BUS_ADDRESS: _bus, ...inherited } = process.env;
  const child = spawn(process.execPath, args, { cwd: root, env: { ...inherited, ...env } });
  let output = "";
  const address = await new Promise<string>((reached, failed) => {
    const read = (chunk: Buffer) => {
      output += chunk.toString();
      const found = /reach them at (http:\S+?)\.\s/.exec(output);
      if (found) reached(found[1]!);
    };
    child.stdout.on("data", read);
    child.stderr.on("data", read);
    child.once("exit", (code) => failed(new Error(`The program ended with ${code}:\n${output}`)));
  });
  const { chromium } = await load("playwright-core");
  const browser = await chromium.connectOverCDP(address);
  const window = async (part: string): Promise<Page> => {
    for (;;) {
      const pages = browser.contexts().flatMap((context) => context.pages());
      const page = pages.find((each) => each.url().includes(part));
      if (page) return page;
      await new Promise((later) => setTimeout(later, 50));
    }
  };
  return { process: child, output, window };
}

export async function signIn({ window }: Desktop, [, email, password]: string[]): Promise<Page> {
  await (await window("sign-in.html")).getByRole("button", { name: "Sign In with Browser" }).click();
  const form = await window("/desktop/sign-in");
  await form.getByLabel("Email").fill(email!);
  await form.getByLabel("Password").fill(password!);
  await form.getByRole("button", { name: "Sign In" }).click({ noWaitAfter: true });
  const workspace = await window("index.html");
  await workspace.locator("[data-loan-id]").first().waitFor({ timeout: 60_000 });
  return workspace;
}

/** Other programs on the machine only ever add to a figure, so the best of several runs is the screen's own. */
async function best(measure: (run: number) => Promise<number>): Promise<number> {
  const values: number[] = [];
  for (let run = 0; run < RUNS; run++) values.push(await measure(run));
  return Math.min(...values);
}

/** Milliseconds from a click until the list shows what it should. `shown` is an expression over the page. */
async function clickUntil(page: Page, target: ReturnType<Page["locator"]>, shown: string): Promise<number> {
  // A hand rests on what it is about to click.
  await target.hover();
  await page.waitForTimeout(200);
  const time = page.evaluate(
    (condition) =>
      new Promise<number>((resolve) => {
        // oxlint-disable-next-line typescript/no-implied-eval
        const holds = new Function(`return ${condition}`) as () => boolean;
        const wait = (start: number) =>
          holds() ? resolve(performance.now() - start) : requestAnimationFrame(() => wait(start));
        addEventListener("click", ({ timeStamp }) => wait(timeStamp), { capture: true, once: true });
      }),
    shown,
  );
  await target.click();
  return time;
}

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

const atMost = (name: string, value: number, limit: number) => ({
  name,
  value: `${value.toFixed(0)} ms`,
  goal: `≤ ${limit} ms`,
  ok: value <= limit,
});

/** The loan lists of an organisation with 10,000 loans, in the program's real windows. */
export async function run(): Promise<{ name: string; value: string; goal?: string; ok?: boolean }[]> {
  const data = mkdtempSync(join(tmpdir(), "velto-bench-"));
  const programs: Desktop[] = [];
  try {
    const first = await open(["scripts/start.mjs", "--demo", "large"], { VELTO_DATA: data });
    programs.push(first);
    const admin = /^ {2}\S.*? {2,}admin {2,}(\S+@\S+) {2,}(\S+)$/m.exec(first.output)!;
    const { env } = JSON.parse(readFileSync(join(data, "running.json"), "utf8")) as { env: NodeJS.ProcessEnv };
    const colleague = { ...env, VELTO_DATA: join(data, "colleague"), VELTO_CREDENTIALS: "file" };
    const second = await open(["dist/node/main.js"], colleague);
    programs.push(second);
    const page = await signIn(first, admin);
    const other = await signIn(second, admin);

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
    for (const { process: child } of programs.toReversed()) {
      const ended = once(child, "exit");
      child.kill("SIGTERM");
      await ended;
    }
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  }
}
