import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, best, type Figure } from "./lib/figures";
import { clickUntil } from "./lib/windows";

const FRAME = `document.querySelector("#preview-frame")?.contentDocument`;
const TEXT = "introduction:body";

/** From the click in the settings until the sheet's last text can be read. */
async function measureOpening(page: Page): Promise<number> {
  return best(async () => {
    await page.getByRole("link", { name: "Members" }).click();
    const link = page.getByRole("link", { name: "Pre-Approval Letter" });
    return clickUntil(page, link, `${FRAME}?.querySelector('[data-letter-field="disclaimer:body"] p')`);
  });
}

/** From a typed letter until it stands in the letter and the sheet is laid out anew. */
async function measureTyping(page: Page): Promise<number> {
  const sheet = page.frameLocator("#preview-frame");
  await sheet.locator(`[data-letter-field="${TEXT}"] p`).last().dblclick();
  await sheet.getByRole("toolbar", { name: "Text formatting" }).waitFor();
  return best(() =>
    page.evaluate(async () => {
      const frame = document.querySelector<HTMLIFrameElement>("#preview-frame")!.contentDocument!;
      const start = performance.now();
      frame.execCommand("insertText", false, "a");
      // The editor reads what was typed, and the page builder draws it, before the next task.
      await new Promise((later) => setTimeout(later));
      frame.querySelector(".letter-page")!.getBoundingClientRect();
      return performance.now() - start;
    }),
  );
}

/** From the click on "Download PDF" until the file is there. */
async function measureDownload(page: Page): Promise<number> {
  const made = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const create = URL.createObjectURL.bind(URL);
        URL.createObjectURL = (file: Blob) => {
          if (file.type === "application/pdf") {
            URL.createObjectURL = create;
            resolve(performance.now());
          }
          return create(file);
        };
      }),
  );
  const clicked = await page.getByRole("button", { name: "Download PDF" }).evaluate((button) => {
    const time = performance.now();
    (button as HTMLElement).click();
    return time;
  });
  return (await made) - clicked;
}

/** The designer of the pre-approval letter in a real window. */
export async function run(): Promise<Figure[]> {
  const program = new Program();
  try {
    await program.start();
    const page = await program.signIn("admin");
    await page.getByRole("link", { name: "Settings" }).click();
    const opening = await measureOpening(page);
    const typing = await measureTyping(page);
    const first = await measureDownload(page);
    const later = await best(() => measureDownload(page));
    return [
      atMost("The designer is open", opening, 400),
      atMost("A typed letter is on the sheet", typing, 16),
      atMost("The first PDF", first, 1500),
      atMost("A later PDF", later, 300),
    ];
  } finally {
    await program.remove();
  }
}
