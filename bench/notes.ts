import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, type Figure } from "./lib/figures";
import { keyCost } from "./lib/windows";

const RUNS = 7;
const PAGES = 50;

const NOTES = 'section[aria-label="Loan notes"]';
const TEXT = `${NOTES} .ProseMirror`;

async function openLoan(page: Page, borrower: string): Promise<void> {
  await page.getByText("Find…").first().click();
  await page.keyboard.type(borrower);
  await page.getByText("Loans / ").first().click();
  await page.locator(TEXT).waitFor();
}

/** From a letter here until it stands in the colleague's window. */
async function measureLetter(here: Page, there: Page): Promise<number> {
  const times: number[] = [];
  await here.locator(TEXT).click();
  for (let run = 0; run < RUNS; run++) {
    const arrives = there.evaluate(
      (selector) =>
        new Promise<number>((resolve) => {
          const observer = new MutationObserver(() => {
            observer.disconnect();
            resolve(performance.timeOrigin + performance.now());
          });
          observer.observe(document.querySelector(selector)!, { subtree: true, childList: true, characterData: true });
        }),
      TEXT,
    );
    const leaves = here.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const note = ({ timeStamp }: KeyboardEvent) => resolve(performance.timeOrigin + timeStamp);
          addEventListener("keydown", note, { capture: true, once: true });
        }),
    );
    await here.waitForTimeout(100);
    await here.keyboard.press("x");
    times.push((await arrives) - (await leaves));
  }
  return Math.min(...times);
}

/** Pastes the text, as a member would. */
const fill = (page: Page) =>
  page.locator(TEXT).evaluate((element, pages) => {
    const sentence = "Dana called about the appraisal, and she would like to close before the school year ends. ";
    const paragraph = `<p>${sentence.repeat(5)}</p>`;
    const sheet = `<h2>Call</h2>${paragraph.repeat(5)}<ul><li><p>${sentence}</p></li><li><p>${sentence}</p></li></ul>`;
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/html", sheet.repeat(pages));
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, PAGES);

async function measureKey(page: Page): Promise<number> {
  await page.locator(`${TEXT} > p`).nth(120).click();
  return keyCost(page);
}

/** From the click on the loan until its notes can be read. */
async function measureOpening(page: Page, loanKey: string): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await page.getByText("Go Back").first().click();
    const link = page.locator(`a[href="/loans/${loanKey}"]`).first();
    await link.hover();
    await page.waitForTimeout(300);
    const time = page.evaluate(
      (selector) =>
        new Promise<number>((resolve) => {
          const wait = (start: number) =>
            document.querySelector(selector)
              ? resolve(performance.now() - start)
              : requestAnimationFrame(() => wait(start));
          addEventListener("click", ({ timeStamp }) => wait(timeStamp), { capture: true, once: true });
        }),
      `${NOTES} h2`,
    );
    await link.click();
    times.push(await time);
    await page.locator(TEXT).waitFor();
  }
  return Math.min(...times);
}

/** Two members in one loan's notes, then a very long text in them. */
export async function run(): Promise<Figure[]> {
  const program = new Program();
  await program.start();
  const colleague = await program.colleague();
  try {
    const here = await program.signIn("admin");
    const there = await colleague.signIn("manager");
    await openLoan(here, "Marcus Bellweather");
    await openLoan(there, "Marcus Bellweather");
    const letter = await measureLetter(here, there);
    await fill(here);
    const key = await measureKey(here);
    const opening = await measureOpening(here, "LAK-001");
    return [
      atMost("a letter until it stands in the other window", letter, 100),
      atMost(`a key in notes of ${PAGES} pages`, key, 8, { digits: 1 }),
      atMost(`opening notes of ${PAGES} pages`, opening, 300),
    ];
  } finally {
    await colleague.remove();
    await program.remove();
  }
}
