import { afterEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CodeBlock, CodeBlockCopyButton } from "./code-block";

const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
afterEach(() => writeText.mockClear());

const block = (code: string, language: string) => (
  <CodeBlock code={`${code}, in full`} displayCode={code} language={language} data-testid="block">
    <CodeBlockCopyButton aria-label="Copy" timeout={100} />
  </CodeBlock>
);
const lines = () => [...page.getByTestId("block").element().querySelectorAll("[data-slot=code-line]")];

it("copies the whole text once in a while, whatever part of it shows", async () => {
  await render(block("Page 1\n", "text"));
  expect(lines().map(({ textContent }) => textContent)).toEqual(["Page 1", "\n"]);
  const button = page.getByRole("button", { name: "Copy" });
  await button.click();
  expect(writeText.mock.calls).toEqual([["Page 1\n, in full"]]);
});

it("colours a text and shows the next one at once", async () => {
  const { rerender } = await render(block("<first/>", "xml"));
  expect(lines()[0]?.textContent).toBe("<first/>");
  await expect.poll(() => lines()[0]?.children.length, { timeout: 10_000 }).toBeGreaterThan(1);
  await rerender(block("<second/>", "xml"));
  expect(lines()[0]?.textContent).toBe("<second/>");
  await expect.poll(() => lines()[0]?.children.length).toBeGreaterThan(1);
});

it("draws of a very long text what comes near, and breaks a line without end", async () => {
  const { rerender } = await render(block("line\n".repeat(5000), "text"));
  expect(lines().length).toBeLessThan(1000);
  await rerender(block("x".repeat(30_000), "text"));
  expect(lines().map(({ textContent }) => textContent)).toEqual(Array.from({ length: 60 }, () => "x".repeat(500)));
});
