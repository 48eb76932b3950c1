/*
 * Checks that an accented letter survives decodeLoanFile, whether or not the declared encoding is
 * the one the bytes were saved in.
 */
import { expect, test } from "vitest";
import { decodeLoanFile } from "./decode-file";

/**
 * In latin1 the "é" is the single byte E9, which strict UTF-8 refuses before an "e".
 */
const file = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><FirstName>Renée</FirstName>`;

test.each([
  ["as UTF-8", file("UTF-8"), "utf8"],
  ["as declared", file("ISO-8859-1"), "latin1"],
  ["declared as UTF-8, but saved in the code page", file("UTF-8"), "latin1"],
  ["declared as UTF-16, but saved as UTF-8", file("utf-16"), "utf8"],
  ["as UTF-16 with its mark", `\uFEFF${file("UTF-16")}`, "utf16le"],
  ["as UTF-16 without it", file("UTF-16"), "utf16le"],
] as const)("%s", (_name, text, saved) => {
  expect(decodeLoanFile(Buffer.from(text, saved))).toContain(">Renée<");
});
