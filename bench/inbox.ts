import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, best, type Figure, whileScrolling } from "./lib/figures";
import { clickUntil, keyCost, watchWork } from "./lib/windows";

const WRITER = "+16145550178";
const LOADED = 1000;
const TEXTS = 10;

const rowOf = (page: Page, name: string) =>
  page.getByRole("group", { name: "Conversations" }).getByRole("link").filter({ hasText: name }).first();
const BUBBLES = `document.querySelectorAll("[role=log] [data-slot=bubble-content]")`;

/** Looks at the newest message alone: reading the whole thread each time would cost as much as what is measured. */
const untilLast = (body: string) =>
  new Promise<void>((arrived) => {
    const thread = document.querySelector("[role=log]")!;
    const look = () => {
      let last = thread;
      while (last.lastElementChild && !last.matches("[data-slot=bubble-group]")) last = last.lastElementChild;
      if (!last.lastElementChild?.textContent.includes(body)) return;
      changes.disconnect();
      arrived();
    };
    const changes = new MutationObserver(look);
    changes.observe(thread, { childList: true, subtree: true });
    look();
  });

/** The longest time between two frames while the thread is scrolled by so many pixels a frame. */
const longestFrame = (page: Page, step: number) =>
  page.evaluate(async (by) => {
    const thread = document.querySelector("[role=log]")!;
    const frame = () => new Promise<number>((drawn) => requestAnimationFrame(drawn));
    let [last, longest] = [await frame(), 0];
    for (let count = 0; count < 60; count++) {
      thread.scrollTop -= by;
      const now = await frame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }, step);

/** A conversation of 5,000 messages, a thousand of them loaded, in the program's real window. */
export async function run(): Promise<Figure[]> {
  const program = new Program();
  try {
    await program.start("--demo", "large");
    const page = await program.signIn("admin");
    await page.locator("[data-loan-id]").first().waitFor({ timeout: 60_000 });
    await page.getByRole("link", { name: "Inbox" }).first().click();
    const opening = await best(async () => {
      await rowOf(page, "Anders Skovgaarden").click();
      await page.getByRole("heading", { name: "Anders Skovgaarden" }).waitFor();
      return clickUntil(
        page,
        rowOf(page, "(614) 555-0178"),
        `[...${BUBBLES}].at(-1)?.textContent === "Talk to you tomorrow."`,
      );
    });

    const loaded = () => page.evaluate(`${BUBBLES}.length`) as Promise<number>;
    while ((await loaded()) < LOADED) await page.getByRole("button", { name: "Load Earlier Messages" }).click();

    const work = await watchWork(page);
    await page.getByRole("textbox", { name: "Text message" }).click();
    const letter = await keyCost(page);
    // Reduced motion: otherwise the thread glides to its new end, and that time would count as the message's.
    await page.emulateMedia({ reducedMotion: "reduce" });
    const arrival = await best(async (round) => {
      const before = await work();
      for (let text = 0; text < TEXTS; text++) {
        const body = `Text ${round} ${text}`;
        await program.happen("sms", { from: WRITER, body });
        await page.evaluate(untilLast, body);
      }
      return ((await work()) - before) / TEXTS;
    });
    await page.emulateMedia({ reducedMotion: null });
    const resting = await best(() => longestFrame(page, 0));
    const scrolling = await best(() => longestFrame(page, 60));
    return [
      atMost("a conversation of 5,000 messages after a click", opening, 150),
      atMost("a typed letter", letter, 4, { digits: 1 }),
      atMost("an arriving message", arrival, 6, { digits: 1 }),
      whileScrolling(scrolling, resting, 32),
    ];
  } finally {
    await program.remove();
  }
}
