import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, best, type Figure } from "./lib/figures";
import { clickUntil } from "./lib/windows";

const BELL = `document.querySelector("button[aria-label^=Notifications]")`;
const bellOf = (page: Page) => page.getByRole("button", { name: /^Notifications/ });
const ROW = `document.querySelector("ul[aria-label=Notifications] li")`;

async function until(page: Page, condition: string): Promise<void> {
  await page.waitForFunction(condition, undefined, { polling: 50, timeout: 60_000 });
}

/** From the click on the bell until the newest ones can be read. */
const measureOpening = (page: Page) =>
  best(async () => {
    const time = await clickUntil(page, bellOf(page), ROW);
    await bellOf(page).click();
    await page.getByRole("button", { name: "Include read notifications" }).waitFor({ state: "detached" });
    return time;
  });

const raise = (program: Program, loanKey: string) =>
  program.happen("notification", {
    kind: "loanOperationalFailure",
    loanKey,
    code: "DISCLOSURE_DELIVERY_FAILED",
    message: "The disclosures came back.",
  });

/** From an event elsewhere until `condition` holds here. */
async function measureEvent(program: Program, page: Page, condition: string): Promise<number> {
  const seen = page.evaluate(async (text) => {
    // oxlint-disable-next-line typescript/no-implied-eval
    const holds = new Function(`return ${text}`) as () => boolean;
    while (!holds()) await new Promise((later) => setTimeout(later, 1));
    return performance.timeOrigin + performance.now();
  }, condition);
  const start = performance.timeOrigin + performance.now();
  await raise(program, "LAK-030");
  return (await seen) - start;
}

/** A member with 5,000 notifications, a thousand of them unread, in the program's real windows. */
export async function run(): Promise<Figure[]> {
  const program = new Program();
  try {
    await program.start("--demo", "large");
    const page = await program.signIn("admin");
    await page.locator("[data-loan-id]").first().waitFor({ timeout: 60_000 });
    await until(page, `${BELL}?.textContent === "99+"`);

    const opening = await measureOpening(page);
    const allRead = await best(async (run) => {
      // The first time there are a thousand.
      if (run > 0) for (let number = 1; number <= 35; number++) await raise(program, `LAK-0${number}`);
      await bellOf(page).click();
      await until(page, ROW);
      const button = page.getByRole("button", { name: "Mark All as Read" });
      const time = await clickUntil(page, button, `!${BELL}.textContent && !${ROW}`);
      await bellOf(page).click();
      return time;
    });

    const inProgram = await best(async () => {
      const time = await measureEvent(program, page, `${BELL}.textContent === "1"`);
      await bellOf(page).click();
      await page.getByRole("button", { name: "Mark All as Read" }).click();
      await until(page, `!${BELL}.textContent`);
      await bellOf(page).click();
      return time;
    });

    await page.evaluate(() => {
      const shown = { count: 0 };
      const { Notification: Own } = window;
      window.Notification = class extends Own {
        constructor(title: string, options?: NotificationOptions) {
          super(title, options);
          this.addEventListener("show", () => (shown.count += 1));
        }
      };
      Object.assign(window, { shown });
    });
    await page.getByRole("link", { name: "Settings" }).click();
    await page.getByRole("link", { name: "Notifications" }).click();
    await page.getByRole("tab", { name: "Web Push" }).click();
    const push = page.getByRole("tabpanel", { name: "Web Push" });
    await push.getByRole("switch", { name: "Loan operation failures" }).click();
    await page.getByText("This browser is ready").waitFor();
    const bySystem = await best((run) => measureEvent(program, page, `window.shown.count > ${run}`));
    return [
      atMost("the bell's list after a click", opening, 100),
      atMost("all as read until list and badge show it", allRead, 32),
      atMost("an event until the bell counts it", inProgram, 100),
      atMost("an event until the system shows it", bySystem, 100),
    ];
  } finally {
    await program.remove();
  }
}
