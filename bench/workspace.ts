import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { gzipSync } from "node:zlib";
import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, type Figure } from "./lib/figures";
import { restShare } from "./lib/windows";

const pages = resolve(import.meta.dirname, "../renderer");
/**
 * The page's own start takes 380 of it. The rest is the first screen, loaded with the document since every start needs
 * it.
 */
const MOST_SCRIPT_KB = 650;
const MOST_RETURN_MS = 50;
const RETURNS = 30;

/** The workspace page: what its first screen loads, and how screens open from the sidebar. */
export async function run(): Promise<Figure[]> {
  const size = firstScript();
  const program = new Program();
  try {
    await program.start();
    const page = await program.signIn("admin");
    await page.locator("[data-loan-id]").first().waitFor({ timeout: 60_000 });
    const resting = await restShare(page);
    const first = await openScreen(page, "/workspace/loans");
    await openScreen(page, "/my-loans");
    const returns = await page.evaluate(returnBetween, { paths: ["/workspace/loans", "/my-loans"], times: RETURNS });
    const copies = await page.evaluate(paintCopies, RETURNS);
    // Other programs on the machine only slow a run down, so the fastest one counts.
    const again = Math.min(...returns);
    return [
      {
        name: "Script of the first page, compressed",
        value: `${(size / 1000).toFixed(0)} kB`,
        goal: `at most ${MOST_SCRIPT_KB} kB`,
        ok: size <= MOST_SCRIPT_KB * 1000,
      },
      {
        name: "A visited screen is painted again",
        value: `${again.toFixed(0)} ms`,
        goal: `at most ${MOST_RETURN_MS} ms`,
        ok: again <= MOST_RETURN_MS,
      },
      { name: "A bare copy of its elements, for comparison", value: `${Math.min(...copies).toFixed(0)} ms` },
      atMost("A window at rest, of a core", resting, 3, { unit: "%", digits: 1 }),
      { name: "A new screen is painted with its rows", value: `${first.painted.toFixed(0)} ms` },
      {
        name: "Reads of a new screen sent before, after its first paint",
        value: `${first.before}, ${first.after}`,
        goal: "none after",
        ok: first.before > 0 && first.after === 0,
      },
    ];
  } finally {
    await program.remove();
  }
}

/** Everything that the page fetches before it runs. */
function firstScript(): number {
  const html = readFileSync(join(pages, "index.html"), "utf8");
  const names = new Set([...html.matchAll(/(?:src|href)="\.\/assets\/([^"]+\.js)"/g)].map((found) => found[1]!));
  let size = 0;
  for (const name of names) {
    const script = readFileSync(join(pages, "assets", name), "utf8");
    // Names found on the way are visited too.
    for (const found of script.matchAll(/(?:from|import)\s*"\.\/([^"]+\.js)"/g)) names.add(found[1]!);
    size += gzipSync(script).length;
  }
  return size;
}

/** Milliseconds from the click on a link until its screen is painted, over and over. */
async function returnBetween({ paths, times }: { paths: string[]; times: number }): Promise<number[]> {
  const results: number[] = [];
  for (let count = 0; count < times; count++) {
    const link = document.querySelector<HTMLElement>(`a[href="${paths[count % paths.length]}"]`)!;
    const before = document.querySelector("main")!.textContent;
    const clicked = performance.now();
    link.click();
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    results.push(document.querySelector("main")!.textContent === before ? Infinity : performance.now() - clicked);
    await new Promise((later) => setTimeout(later, 60));
  }
  return results;
}

/** What the machine needs to draw the bare elements of a screen, for comparison. */
async function paintCopies(times: number): Promise<number[]> {
  const results: number[] = [];
  for (let count = 0; count < times; count++) {
    const copy = document.querySelector("main")!.cloneNode(true) as HTMLElement;
    copy.style.cssText = "position: fixed; inset: 0; z-index: 99";
    const started = performance.now();
    document.body.append(copy);
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    results.push(performance.now() - started);
    copy.remove();
    await new Promise((later) => setTimeout(later, 60));
  }
  return results;
}

/** Follows a link of the sidebar; times count from the click. */
const openScreen = (page: Page, path: string): Promise<{ painted: number; before: number; after: number }> =>
  page.evaluate(async (path) => {
    const reads: number[] = [];
    const send = Object.getOwnPropertyDescriptor(WebSocket.prototype, "send")!.value as WebSocket["send"];
    WebSocket.prototype.send = function (data) {
      if (typeof data === "string" && data.includes('"type":"Add"')) reads.push(performance.now());
      send.call(this, data);
    };
    const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    const main = document.querySelector("main")!;
    const before = main.textContent;
    const clicked = performance.now();
    document.querySelector<HTMLElement>(`a[href="${path}"]`)!.click();
    let current: Element | null;
    do {
      await frame();
      current = document.querySelector("main");
    } while (!current?.querySelector("[data-loan-id]") || current.textContent === before);
    const painted = performance.now();
    await new Promise((later) => setTimeout(later, 500));
    WebSocket.prototype.send = send;
    const early = reads.filter((time) => time <= painted).length;
    return { painted: painted - clicked, before: early, after: reads.length - early };
  }, path);
