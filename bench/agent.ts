import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { Program } from "../e2e/program";
import { atMost, type Figure, median } from "./lib/figures";
import { clickUntil } from "./lib/windows";

const WORDS = 150;
const PACE = 40;
const KEYS = 40;
/** Each makes four events, and a turn has 30 at most. */
const STEPS = 28;
const TURNS = 18;
const FIELD = "[data-slot=composer-input]";

interface Asked {
  messages: { role: string; content: string }[];
}

/** A model that speaks word by word, and keeps a plan when it is told to. It notes when each word leaves. */
async function startModel() {
  const left = new Map<string, number>();
  const send = (response: ServerResponse, delta: object, end?: string) =>
    response.write(`data: ${JSON.stringify({ choices: [{ delta, finish_reason: end }] })}\n\n`);
  const answer = async ({ messages }: Asked, response: ServerResponse) => {
    const question = messages.findLastIndex(({ role }) => role === "user");
    const steps = messages.slice(question).filter(({ role }) => role === "tool").length;
    if (messages[question]!.content.startsWith("Plan") && steps < STEPS)
      send(
        response,
        { tool_calls: [{ index: 0, id: "t", function: { name: "todo", arguments: '{"todos":[]}' } }] },
        "tool_calls",
      );
    else if (steps > 0) send(response, { content: "The plan is made." }, "stop");
    else {
      for (let word = 0; word < WORDS; word++) {
        left.set(`w${word}e`, Date.now());
        send(response, { content: `w${word}e ` });
        await wait(PACE);
      }
      send(response, {}, "stop");
    }
    response.end("data: [DONE]\n\n");
  };
  const server = createServer((request, response) => {
    void json(request).then((asked) => answer(asked as Asked, response));
  });
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { address, left, close: () => server.close() };
}

async function say(page: Page, text: string): Promise<void> {
  await page.locator(FIELD).click();
  await page.keyboard.press("Control+A");
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
}

const isIdle = (page: Page) => page.getByRole("button", { name: "Send message" }).waitFor({ timeout: 120_000 });

/** When each word stands in the page. */
const watchWords = (page: Page, last: string) =>
  page.evaluate(
    (end) =>
      new Promise<[string, number][]>((resolve) => {
        const seen = new Map<string, number>();
        const observer = new MutationObserver((changes) => {
          for (const { addedNodes, target } of changes)
            for (const node of [target, ...addedNodes])
              for (const word of node.textContent?.slice(-400).match(/w\d+e/g) ?? [])
                if (!seen.has(word)) seen.set(word, Date.now());
          if (!seen.has(end)) return;
          observer.disconnect();
          resolve([...seen]);
        });
        observer.observe(document.body, { subtree: true, childList: true, characterData: true });
      }),
    last,
  );

/** From the key until its letter stands in the field, while an answer comes in. */
async function measureKeys(page: Page): Promise<number> {
  await page.locator(FIELD).click();
  // Starts watching before the first key is pressed, however slow the page is.
  const watch = await page.evaluateHandle(
    ({ field, keys }) => ({
      times: new Promise<number[]>((resolve) => {
        const found: number[] = [];
        let pressed: number[] = [];
        addEventListener("keydown", ({ timeStamp }) => pressed.push(timeStamp), { capture: true });
        new MutationObserver(() => {
          // Two letters can appear together.
          found.push(...pressed.map((at) => performance.now() - at));
          pressed = [];
          if (found.length === keys) resolve(found);
        }).observe(document.querySelector(field)!, { subtree: true, childList: true, characterData: true });
      }),
    }),
    { field: FIELD, keys: KEYS },
  );
  for (let key = 0; key < KEYS; key++) await page.keyboard.press("x", { delay: 25 });
  return median(await watch.evaluate(({ times }) => times));
}

export async function run(): Promise<Figure[]> {
  const model = await startModel();
  // The only model that the demo organisation has approved.
  process.env.AGENT_MODELS = JSON.stringify([{ id: "velto/rules", address: model.address, retainsNothing: true }]);
  const program = new Program();
  try {
    await program.start();
    const page = await program.signIn("admin");
    await page.locator('a[href="/chat"]').first().click();
    await page.locator(FIELD).waitFor();
    const words = watchWords(page, `w${WORDS - 1}e`);
    await say(page, "Speak");
    const key = await measureKeys(page);
    const delays = (await words).map(([word, at]) => at - model.left.get(word)!);
    await isIdle(page);

    for (let turn = 0; turn < TURNS; turn++) {
      await say(page, "Plan");
      await page.getByRole("button", { name: "Stop" }).waitFor();
      await isIdle(page);
    }
    const long = page.locator('a[href^="/chat/"][aria-current=page]').first();
    const href = await long.getAttribute("href");
    const openings: number[] = [];
    for (let opening = 0; opening < 5; opening++) {
      await page.getByRole("link", { name: "New Chat" }).click();
      await page.getByText("No messages yet").waitFor();
      const shown = `document.querySelector("[data-slot=message-scroller-viewport]:not([data-pending-scroll])")?.textContent.includes("The plan is made.")`;
      openings.push(await clickUntil(page, page.locator(`a[href="${href}"]`).first(), shown));
    }
    return [
      atMost("a word from the model to the screen", median(delays), 50),
      atMost("a letter typed while an answer comes in", key, 8),
      atMost(`opening a chat of ${TURNS * STEPS * 4} events`, Math.min(...openings), 200),
    ];
  } finally {
    await program.remove();
    model.close();
  }
}
