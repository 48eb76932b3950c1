import { type ComponentType, StrictMode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { DeskCalendar } from "./desk-calendar";
import { DeskPhone } from "./desk-phone";
import type { FigureProps } from "./figure";
import { LoanFolder } from "./loan-folder";
import { Cam, type Point, proj, rad } from "./engine/iso";
import { ViewLayers } from "./view-layers";

afterEach(() => vi.restoreAllMocks());

const SIZE = { width: 400, height: 320, aspectRatio: "auto" };

async function show(Figure: ComponentType<FigureProps>, props: FigureProps = {}) {
  const captions: string[] = [];
  const read = (caption: string) => captions.push(caption);
  const screen = await render(<Figure style={SIZE} onRead={read} {...props} />, { wrapper: StrictMode });
  const stage = screen.container.querySelector<HTMLElement>("[data-hairline]")!;
  const point = (type: string, [x, y]: Point, pointerType = "mouse") => {
    const box = stage.getBoundingClientRect();
    const place = { clientX: box.left + x, clientY: box.top + y, pointerType, bubbles: true };
    stage.dispatchEvent(new PointerEvent(type, place));
  };
  return { ...screen, stage, captions, point, paths: () => stage.querySelector("svg")?.innerHTML ?? "" };
}

const askForFrame = window.requestAnimationFrame.bind(window);

/** Resolves once the page has drawn a few frames that nobody asked for. */
async function rest(frames: { mock: { calls: unknown[] } }) {
  for (let idle = 0, asked = -1; idle < 5;) {
    await new Promise(askForFrame);
    idle = frames.mock.calls.length === asked ? idle + 1 : 0;
    asked = frames.mock.calls.length;
  }
}

function camera(scale: number, ox: number, oy: number) {
  return proj({ ...Cam(45, 0.5, scale), ox, oy });
}
const calendar = (u: number, v: number) =>
  camera(1.8, 200, 233.09)(u, 2 + v * Math.sin(rad(24)), 94 - v * Math.cos(rad(24)));
const folder = (u: number, v: number) =>
  camera(1.8, 200, 225.79)(u, 54 - v * Math.cos(rad(18)), 2 + v * Math.sin(rad(18)));
const phone = (x: number, y: number, h: number) => camera(1.62, 226.35, 217.82)(x, y, h + 26 - 0.13 * y);

test.each<[ComponentType<FigureProps>, number, Point, string]>([
  [DeskCalendar, 0.5, calendar(0, 90), "turn 68%"],
  [DeskCalendar, 0.5, calendar(0, 45), "turn 34%"],
  [DeskCalendar, 2, calendar(0, 90), "turn 100%"],
  [DeskCalendar, 0, calendar(0, 90), "turn 36%"],
  [DeskCalendar, 0.5, calendar(0, -7), "turn 0%"],
  [DeskCalendar, 0.5, calendar(63, 45), "rest"],
  [DeskCalendar, 0.5, calendar(0, 99), "rest"],
  [LoanFolder, Number.NaN, folder(0, 108), "open 56%"],
  [LoanFolder, 0.5, folder(0, 54), "open 38%"],
  [LoanFolder, 1, folder(-20, 125), "open 72%"],
  [LoanFolder, -1, folder(0, 108), "open 39%"],
  [LoanFolder, 0.5, folder(0, -11), "open 20%"],
  [LoanFolder, 0.5, folder(65, 50), "rest"],
  [DeskPhone, 0.5, phone(21.5, -25.5, 0.4), "message"],
  [DeskPhone, 0.5, phone(-39.5, 0, 13), "call"],
  [DeskPhone, 0.5, phone(12, 19, 3), "rest"],
  [ViewLayers, 0.5, [5, 5], "rest"],
])("%o at intensity %d reads the pointer at %o as %s", async (Figure, intensity, place, caption) => {
  const { captions, point } = await show(Figure, { intensity });
  point("pointermove", place);
  expect(captions.at(-1)).toBe(caption);
});

test("follows the pointer, comes to rest and asks for no more frames", async () => {
  const frames = vi.spyOn(window, "requestAnimationFrame");
  const { captions, paths, point } = await show(ViewLayers);
  await rest(frames);
  const atRest = paths();
  point("pointermove", [200, 120]);
  await vi.waitUntil(() => paths() !== atRest);
  await rest(frames);
  point("pointerleave", [200, 120]);
  await vi.waitUntil(() => paths() === atRest);
  await rest(frames);
  expect(captions.slice(-3)).toEqual(["rest", expect.stringMatching(/^peel \d+%$/), "rest"]);
});

test("stands still off the screen and moves on once it is scrolled near", async () => {
  const { paths, point, stage } = await show(DeskCalendar, { style: { ...SIZE, marginTop: 5000 } });
  const drawn = paths();
  expect(drawn).toContain("<path");
  point("pointermove", calendar(0, 90));
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(paths()).toBe(drawn);
  stage.scrollIntoView();
  await vi.waitUntil(() => paths() !== drawn);
});

test("jumps to its pose when less motion is wanted", async () => {
  const query = Object.assign(new EventTarget(), { matches: true });
  vi.spyOn(window, "matchMedia").mockReturnValue(query as unknown as MediaQueryList);
  const frames = vi.spyOn(window, "requestAnimationFrame");
  const { paths, point } = await show(DeskPhone);
  await rest(frames);
  const [atRest, asked] = [paths(), frames.mock.calls.length];
  point("pointermove", phone(-39.5, 0, 13));
  await rest(frames);
  expect([paths() === atRest, frames.mock.calls.length - asked]).toEqual([false, 1]);
});

test("leaves nothing behind", async () => {
  const { captions, paths, point, stage, unmount } = await show(LoanFolder);
  expect(stage.querySelectorAll("svg > g")).toHaveLength(1);
  point("pointermove", folder(0, 54));
  point("pointerleave", folder(0, 54));
  const seen = captions.length;
  await unmount();
  point("pointermove", folder(0, 108));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([paths(), captions.length]).toEqual(["", seen]);
});

test("the host keeps the caller's attributes", async () => {
  const { stage, rerender } = await show(DeskPhone, { theme: "dark", label: "Phone", "aria-label": "Other", id: "p" });
  const dark = getComputedStyle(stage.querySelector(".sil")!).fill;
  expect([stage.id, stage.role, stage.ariaLabel, dark]).toEqual(["p", "img", "Phone", "rgb(8, 9, 10)"]);
  await rerender(<DeskPhone {...{ role: "group", "aria-labelledby": "x" }} />);
  expect([stage.role, stage.ariaLabel, stage.dataset.hairlineTheme]).toEqual(["group", null, undefined]);
});
