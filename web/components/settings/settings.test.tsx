import { expect, test } from "vitest";
import { isPreloadable } from "@/lib/data/preloadable";
import * as card from "./settings-card";
import * as shell from "./settings-shell";

test("the router can look through the settings parts before anything is drawn", () => {
  const marked = Object.entries({ ...card, ...shell }).flatMap(([name, part]) =>
    isPreloadable(part) ? [{ name, element: part({ children: "Rates" }) }] : [],
  );
  expect(marked.filter(({ element }) => !element)).toEqual([]);
  const drawnOnly = ["SettingsCard", "SettingsCardGroup", "SettingsCardHeader", "SettingsCardPanel"];
  expect(Object.keys({ ...card, ...shell }).filter((name) => !marked.some((part) => part.name === name))).toEqual(
    expect.arrayContaining(drawnOnly),
  );
  expect(marked).toHaveLength(16);
});
