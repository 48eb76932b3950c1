import { expect, test, vi } from "vitest";
import { PATIENCE_MS } from "./create-field-saver";
import { createSingleFlight } from "./use-single-flight";

interface Press {
  taskId: string;
  completed: boolean;
}

/** Requests that end when the test says so. */
function open() {
  const sent: string[] = [];
  const answers: ((error?: Error) => void)[] = [];
  const save = ({ taskId, completed }: Press) => {
    const press = `${taskId} ${completed}`;
    sent.push(press);
    return new Promise<string>((resolve, reject) => answers.push((error) => (error ? reject(error) : resolve(press))));
  };
  const flight = createSingleFlight<Press, string>();
  return { sent, answers, press: (taskId: string, completed: boolean) => flight(save, { taskId, completed }) };
}

test("one change is sent at a time, and the last press of each thing follows", async () => {
  const { sent, answers, press } = open();
  const outcomes = Promise.allSettled([
    press("a", true),
    press("a", false),
    press("b", true),
    press("a", true),
    press("a", false),
  ]);
  expect(sent).toEqual(["a true"]);
  answers[0]!(new Error("refused"));
  await expect.poll(() => sent).toEqual(["a true", "a false"]);
  answers[1]!();
  await expect.poll(() => sent).toEqual(["a true", "a false", "b true"]);
  answers[2]!();
  const values = (await outcomes).map((one) => (one.status === "fulfilled" ? one.value : "refused"));
  expect(values).toEqual(["refused", "a false", "b true", "a false", "a false"]);

  void press("a", true);
  expect(sent.at(-1)).toBe("a true");
});

test("without an answer the next change is sent all the same", async () => {
  vi.useFakeTimers();
  const { sent, press } = open();
  void press("a", true);
  void press("a", false);
  await vi.advanceTimersByTimeAsync(PATIENCE_MS - 1);
  expect(sent).toEqual(["a true"]);
  await vi.advanceTimersByTimeAsync(1);
  expect(sent).toEqual(["a true", "a false"]);
  vi.useRealTimers();
});
