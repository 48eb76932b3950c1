import { expect, test } from "vitest";
import { getFinderItems } from "@/app/frame/finder/finder-items";
import { NAVIGATOR_OPTIONS } from "@/app/frame/navigator/navigator-options";
import { navLinks } from "@/app/settings/sidebar/settings-navigation";
import { matchEntry } from "./router/match";
import { pages } from "./routes";

const hasPage = (href: string) => matchEntry(pages, new URL(href, "http://velto").pathname) !== undefined;

test("entries lead to pages that exist, and only those without one are marked as still to come", () => {
  const offered = [
    ...getFinderItems({ companyName: "", userName: "", mayAdminister: true }).map(({ href }) => href),
    ...NAVIGATOR_OPTIONS.map(({ route }) => route),
  ];
  expect(offered.filter((href) => !hasPage(href))).toEqual([]);
  expect(navLinks.filter(({ href, unimplemented = false }) => hasPage(href) === unimplemented)).toEqual([]);
});
