import { expect, test } from "vitest";
import { WITHOUT_PAGE } from "@/app/frame/crumbs/crumbs";
import { pathCrumbs } from "@/app/frame/levels";
import { matchEntry } from "./router/match";
import { pages, slots } from "./routes";

test("each part of a page's trail leads to a page", () => {
  const dead = pages
    .map(({ path }) => path.replaceAll(/[:*]\w+/g, "x"))
    .filter((path) => matchEntry(slots.crumbs, path)?.entry.layouts?.includes(pathCrumbs))
    .flatMap((path) => {
      const segments = path.split("/").slice(1, -1);
      return segments.map((_, index) => `/${segments.slice(0, index + 1).join("/")}`);
    })
    .filter((path) => !matchEntry(pages, path) && !WITHOUT_PAGE.has(path));
  expect([...new Set(dead)]).toEqual([]);
});
