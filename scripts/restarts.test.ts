import { afterEach, expect, test, vi } from "vitest";
import { makeRestarts } from "./restarts.mjs";

afterEach(() => vi.useRealTimers());

test("a service begins again, but not for ever", async () => {
  vi.useFakeTimers();
  const said: string[] = [];
  const mayRestart = makeRestarts((sentence: string) => said.push(sentence));
  const end = async () => {
    const answer = mayRestart("deployment");
    await vi.advanceTimersByTimeAsync(1000);
    return answer;
  };
  expect([await end(), await end(), await end()]).toEqual([true, true, true]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await end(), await end(), await end(), await end()]).toEqual([true, true, true, false]);
  expect(said.at(-1)).toBe("The backend ended 4 times within a minute, so Velto stops. Start it again with npm start.");
});
