import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { comeBack, isAway, noteMinuteOfTalk, noteUse } from "./presence";

beforeEach(() => void vi.useFakeTimers({ now: Date.parse("2026-01-05T15:00:00Z") }));
afterEach(() => void vi.useRealTimers());

function pass(minutes: number, everyMinute?: () => void): void {
  for (let minute = 0; minute < minutes; minute += 1) {
    vi.advanceTimersByTime(60_000);
    everyMinute?.();
  }
}

test("a talk isn't an absence, and an absence outlives the first touch", async () => {
  // Files share a page, and with it what the module remembers.
  const address = new URL("./presence.ts?opened", import.meta.url).href;
  const opened = (await import(/* @vite-ignore */ address)) as { noteUse: typeof noteUse; isAway: typeof isAway };
  opened.noteUse();
  expect(opened.isAway(), "in a program that has just been opened").toBe(true);
  comeBack();
  pass(40, noteMinuteOfTalk);
  pass(9);
  expect(isAway(), "after a long talk").toBe(false);
  pass(2);
  expect(isAway()).toBe(true);
  noteUse();
  expect(isAway(), "when the laptop is opened in the morning").toBe(true);
  comeBack();
  pass(30, noteUse);
  expect(isAway()).toBe(false);
});
