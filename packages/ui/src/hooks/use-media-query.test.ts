import { expect, it } from "vitest";
import { type MediaQuery, parseQuery } from "./use-media-query";

it.each<[MediaQuery, string]>([
  ["md", "(min-width: 800px)"],
  ["max-md", "(max-width: 799px)"],
  ["sm:max-lg", "(min-width: 640px) and (max-width: 1023px)"],
  [{ min: "md", pointer: "fine" }, "(min-width: 800px) and (pointer: fine)"],
  [{ max: 500 }, "(max-width: 499px)"],
  [{}, "(min-width: 0px)"],
  ["(max-width: 768px)", "(max-width: 768px)"],
  ["foo:bar", "foo:bar"],
  ["constructor", "constructor"],
  ["", ""],
])("%j becomes %s", (query, expected) => {
  expect(parseQuery(query)).toBe(expected);
});
