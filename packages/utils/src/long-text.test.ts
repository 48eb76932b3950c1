import { expect, test } from "vitest";
import { base64FromBytes, readBase64 } from "./base64";
import { withoutLongText } from "./long-text";

const file = Uint8Array.from({ length: 2_000_003 }, (_, index) => (index * 7919) % 251);
const letters = base64FromBytes(file);

test.each([
  ["a report with a file", { title: 'W-2 "new" \\', pdf: letters, after: "ü" }, { pdf: "" }],
  ["a file with blanks", { pdf: letters.replace(/.{76}/g, "$& ") }, { pdf: "" }],
  ["a file with as many that a part ends on a single letter", { pdf: letters.replace(/.{64}/g, "$& ") }, { pdf: "" }],
  ["escapes in a long text", { title: "x", pdf: `${letters}\n` }, {}],
  ["no long text", { title: 'a\\"', pdf: "QUJD" }, {}],
])("%s", async (_, report, changed) => {
  const { json, text } = withoutLongText(new TextEncoder().encode(JSON.stringify(report)));
  expect(JSON.parse(json)).toEqual({ ...report, ...changed });
  const read = text && (await readBase64(text));
  // Item by item two million bytes take a minute.
  expect(read && Buffer.compare(read, file)).toBe("pdf" in changed ? 0 : undefined);
});
