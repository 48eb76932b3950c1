import { expect, test, vi } from "vitest";
import { createAfterPause } from "./create-after-pause";

test("saves the newest text after a pause, one at a time, and at once when the member leaves", async () => {
  vi.useFakeTimers();
  const pause = createAfterPause();
  const sent: string[] = [];
  const answers: ((isStored: boolean) => void)[] = [];
  const type = (text: string) =>
    pause.save(() => {
      sent.push(text);
      return new Promise((answer) => answers.push(answer));
    });

  const letters = [type("R"), type("Ra")];
  await vi.advanceTimersByTimeAsync(399);
  expect(sent).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(sent).toEqual(["Ra"]);

  void type("Rat");
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toEqual(["Ra"]);
  answers[0]!(false);
  expect(await Promise.all(letters)).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(0);
  expect(sent).toEqual(["Ra", "Rat"]);

  void type("Rates");
  expect(pause.isWaiting()).toBe(true);
  pause.flush();
  expect([sent.at(-1), pause.isWaiting()]).toEqual(["Rates", false]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toHaveLength(3);
  vi.useRealTimers();
});
