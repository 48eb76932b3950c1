import { LOCALE } from "@velto/utils/locale";
import { expect, test } from "vitest";
import { readableXml, shortenedXml } from "./findings-text";

const packed = (text: string) => Buffer.from(text).toString("base64");

test.each([
  ["XML in lines of Base64", packed("\n<Findings>é</Findings>").replace(/(.{8})/g, "$1\n"), "\n<Findings>é</Findings>"],
  ["text in Base64", packed("no markup"), packed("no markup")],
  ["bytes that aren't text", "//79/A==", "//79/A=="],
  ["a long text in Base64", packed(`<a>${"b".repeat(9_000_000)}</a>`), `<a>${"b".repeat(9_000_000)}</a>`],
  ["broken Base64", "PGE+PC9h=PG", "PGE+PC9h=PG"],
  ["XML as it is", "<a>b</a>", "<a>b</a>"],
])("%s", (_, given, shown) => {
  expect(readableXml(given)).toBe(shown);
});

test.each([
  [511, false],
  [512, true],
  [514, false],
  [12_344, true],
  [12_000_000, true],
])("a run of %i characters", (length, isShortened) => {
  const run = "A".repeat(length);
  const note = `${"A".repeat(64)}… [Base64 truncated: ${length.toLocaleString(LOCALE)} characters]`;
  const shown = isShortened ? note : run;
  expect(shortenedXml(`<a>${run}</a>`)).toBe(`<a>${shown}</a>`);
  expect(shortenedXml(`<a><![CDATA[${run}]]></a>`)).toBe(`<a><![CDATA[${shown}]]></a>`);
});
