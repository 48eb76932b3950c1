import { expect, test } from "vitest";
import { chooseFiles, type FileLimits } from "./attachments";

const file = (type: string, size = 1) => ({ type, size });
const [png, pdf] = [file("image/png"), file("application/pdf", 9)];
const ACCEPT = { code: "accept", message: "No files match the accepted types." };
const SIZE = { code: "max_file_size", message: "All files exceed the maximum size." };
const COUNT = { code: "max_files", message: "Too many files. Some were not added." };

test.each<[string, (typeof png)[], number, FileLimits, unknown]>([
  ["any type", [png, pdf], 0, { accept: " " }, { files: [png, pdf] }],
  ["a matching pattern", [png, pdf], 0, { accept: "text/csv, image/*" }, { files: [png] }],
  ["no matching type", [pdf], 0, { accept: "image/*" }, { files: [], error: ACCEPT }],
  ["some that are too large", [png, pdf], 0, { maxFileSize: 5 }, { files: [png] }],
  ["only too large ones", [pdf], 0, { maxFileSize: 5 }, { files: [], error: SIZE }],
  ["more than there is room for", [png, pdf, png], 2, { maxFiles: 3 }, { files: [png], error: COUNT }],
  ["one too many", [png], 3, { maxFiles: 3 }, { files: [], error: COUNT }],
  ["nothing", [], 3, { accept: "image/*", maxFiles: 3 }, { files: [] }],
])("%s", (_, offered, held, limits, expected) => expect(chooseFiles(offered, held, limits)).toEqual(expected));
