import { expect, test } from "vitest";
import { pastedFiles } from "./pasted-files";

test.each([
  ["a screenshot", ["Files"], 1],
  ["a picture of a web page", ["text/html", "Files"], 1],
  ["a file with its name", ["text/plain", "Files"], 1],
  ["cells of a spreadsheet, with a picture of them", ["text/plain", "text/html", "text/rtf", "Files"], 0],
])("%s", (_, types, count) => {
  const files = [new File([""], "image.png")] as unknown as FileList;
  expect(pastedFiles({ types, files })).toHaveLength(count);
});
