import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import type { Icon } from "./create-icon";

const modules = import.meta.glob<Record<string, Icon>>("./{16,20}px/*.tsx", { eager: true });
const icons = Object.values(modules).flatMap((module) => Object.entries(module));
const draw = (Glyph: Icon, props: object) => renderToStaticMarkup(createElement(Glyph, props));
const unlike = (isRight: (Glyph: Icon, name: string) => boolean) =>
  icons.filter(([name, Glyph]) => !isRight(Glyph, name)).map(([name]) => name);

test("every glyph is painted in the text's colour and takes its host's attributes", () => {
  const host = { className: "text-muted", "aria-hidden": true };
  const isPlain = (html: string) =>
    /^<svg [^>]*data-slot="icon"/.test(html) &&
    /^<svg [^>]*class="text-muted/.test(html) &&
    /^<svg [^>]*aria-hidden="true"/.test(html) &&
    !/NaN|undefined| (?:fill|stroke)="(?!currentColor|none)/.test(html);
  expect(unlike((Glyph, name) => isPlain(draw(Glyph, host)) && (Glyph.displayName ?? Glyph.name) === name)).toEqual([]);
});

test("a glyph without a name is nothing to a screen reader", () => {
  const speaks = (props: object) => icons.filter(([, Glyph]) => !draw(Glyph, props).includes('aria-hidden="true"'));
  expect(speaks({}).filter(([, Glyph]) => !draw(Glyph, {}).includes("<title>"))).toEqual([]);
  expect(speaks({ "aria-label": "Search" })).toHaveLength(icons.length);
});

test("the drawing's own frame wins over its host's, but for a few glyphs", () => {
  expect(unlike((Glyph) => draw(Glyph, { fill: "red" }).includes(' fill="none"'))).toEqual([
    "SettingsSliderHorizontal16",
  ]);
  expect(unlike((Glyph) => draw(Glyph, { "data-slot": "mute" }).includes('data-slot="icon"'))).toEqual([
    "VolumeHalf16",
    "VolumeOff16",
  ]);
});
