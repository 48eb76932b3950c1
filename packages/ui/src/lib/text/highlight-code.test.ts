import { expect, it } from "vitest";
import { highlightCode, type TokenizedCode } from "./highlight-code";

const highlight = (code: string, language: string) =>
  new Promise<TokenizedCode>((resolve) => highlightCode(code, language, resolve));

it("colours a long document as one, also where a comment runs on", async () => {
  const before = "<a>1</a>\n".repeat(90);
  const comment = `<!--\n${"<b>2</b>\n".repeat(40)}-->`;
  const code = `${before}${comment}\n<c/>\n`;
  const { tokens } = await highlight(code, "xml");
  expect(tokens.map((line) => line.map(({ content }) => content).join("")).join("\n")).toBe(code);
  const colorsOf = (line: number) => new Set(tokens[line]!.map(({ htmlStyle }) => htmlStyle?.color));
  const inComment = colorsOf(91);
  expect(inComment.size).toBe(1);
  expect(colorsOf(125)).toEqual(inComment);
  expect(colorsOf(0).size).toBeGreaterThan(1);
  expect(highlightCode(code, "xml")?.tokens).toBe(tokens);
});
