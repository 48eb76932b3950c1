import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { useToday } from "./use-today";

afterEach(() => void vi.useRealTimers());

function Today() {
  return <p>{new Date(useToday()).toDateString()}</p>;
}

test("after a night in which the machine slept, today is the new day at once", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: new Date(2026, 11, 31, 23, 0) });
  await render(<Today />);
  vi.advanceTimersByTime(10_000);
  await expect.element(page.getByText("Thu Dec 31 2026")).toBeVisible();
  vi.setSystemTime(new Date(2027, 0, 1, 8, 0));
  vi.advanceTimersByTime(5000);
  await expect.element(page.getByText("Fri Jan 01 2027")).toBeVisible();
});
