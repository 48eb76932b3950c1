import { beforeAll, expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Markdown } from "./markdown";

const diagram = (code: string) => `\`\`\`mermaid\n${code}\n\`\`\``;
const drawn = { timeout: 20_000 };

// The runner wraps each import with this, also those in the frame where diagrams are drawn.
const RUNNER = "__vitest_browser_runner__";
const frames = () => Array.from(document.querySelectorAll("iframe"), (frame) => frame.contentWindow!);
beforeAll(() => {
  const share = () => frames().forEach((frame) => Object.assign(frame, { [RUNNER]: Reflect.get(window, RUNNER) }));
  new MutationObserver(share).observe(document.body, { childList: true });
});

it("draws formulas, and leaves amounts alone", async () => {
  const { container } = await render(<Markdown>{"From $400 to $500, so $$x^2$$."}</Markdown>);
  await expect.poll(() => container.querySelectorAll("math").length, drawn).toBe(1);
  expect(container.textContent).toContain("From $400 to $500, so ");
});

it("lets no formula cover what stands beside the text", async () => {
  const cover = String.raw`\smash{\textcolor{white}{\rule[-9em]{40em}{9em}}}`;
  const { container } = await render(
    <>
      <Markdown>{`Inline $$${cover}$$\n\n$$\n${cover}\n$$`}</Markdown>
      <p>Change the loan?</p>
    </>,
  );
  await expect.poll(() => container.querySelectorAll(".rule").length, drawn).toBe(2);
  const question = page.getByText("Change the loan?").element();
  const { x, y, width, height } = question.getBoundingClientRect();
  expect(document.elementFromPoint(x + width / 2, y + height / 2)).toBe(question);
});

it("draws a diagram, in which nothing runs; what is none, or too large, stays text", async () => {
  const evil = 'flowchart LR\n  A["<img src=x onerror=alert(1)>"] --> B\n  click B "javascript:alert(2)"';
  const endless = `mindmap\n root\n${"  leaf\n".repeat(1500)}`;
  const { container } = await render(<Markdown>{[endless, evil, "Dear borrower"].map(diagram).join("\n\n")}</Markdown>);
  await expect.element(page.getByRole("img", { name: "Diagram" }), drawn).toBeVisible();
  expect(container.querySelector("svg a, [onerror]")).toBeNull();
  expect(decodeURIComponent(container.querySelector("img")!.src)).not.toMatch(/javascript:|<script/);
  await expect.element(page.getByText("Dear borrower")).toBeVisible();
});

it("fetches nothing that a diagram names: its address could carry away what the text knows", async () => {
  const thief = `${location.origin}/thief`;
  const setting = { htmlLabels: true, themeCSS: `rect { mask-image: url(${thief}/style) }` };
  const labels = `%%{init: ${JSON.stringify(setting)}}%%\nflowchart LR\n  A["<img src='${thief}/label'>"] --> B`;
  const node = `flowchart LR\n  A@{ img: "${thief}/node" }`;
  await render(<Markdown>{`${diagram(node)}\n\n${diagram(labels)}`}</Markdown>);
  await expect.element(page.getByRole("img", { name: "Diagram" }), drawn).toBeVisible();
  const asked = [window, ...frames()]
    .flatMap(({ performance }) => performance.getEntriesByType("resource") as PerformanceResourceTiming[])
    .filter(({ name, responseStatus }) => name.startsWith(thief) && responseStatus > 0);
  expect(asked.map(({ name }) => name)).toEqual([]);
});

it.each([">", "1. ", "<b>"])(
  "shows a text of nothing but %j as it stands: no page survives so many levels",
  async (sign) => {
    const text = sign.repeat(2000).trim();
    const { container } = await render(<Markdown>{text}</Markdown>);
    expect(container.textContent).toBe(text);
  },
);

it("shows a letter whole, and leaves the lines of code as they are", async () => {
  const line = "could you send me the newest pay stub? ".repeat(5).trim();
  const { container } = await render(
    <div style={{ width: 300 }}>
      <Markdown>{`\`\`\`text\n${line}\n\`\`\`\n\n\`\`\`sh\n${line}\n\`\`\``}</Markdown>
    </div>,
  );
  const hidden = () =>
    [...container.querySelectorAll("pre")].map(({ parentElement }) => {
      const { scrollWidth, clientWidth } = parentElement!;
      return scrollWidth > clientWidth;
    });
  await expect.poll(hidden).toEqual([false, true]);
});
