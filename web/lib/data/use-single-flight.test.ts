import { expect, test } from "vitest";
import { createSingleFlight } from "./use-single-flight";

test("calls made during a run become one with the latest arguments, and a failure holds nothing up", async () => {
  const started: string[] = [];
  const ends: (() => void)[] = [];
  const save = async (text: string) => {
    started.push(text);
    await new Promise<void>((resolve) => ends.push(resolve));
    if (text === "A") throw new Error("refused A");
    return text;
  };
  const flight = createSingleFlight<[string], string>();
  const outcomes = Promise.allSettled(["A", "B", "C"].map((text) => flight(save, [text])));
  expect(started).toEqual(["A"]);

  ends[0]!();
  await expect.poll(() => started).toEqual(["A", "C"]);
  ends[1]!();
  expect(await outcomes).toMatchObject([{ reason: { message: "refused A" } }, { value: "C" }, { value: "C" }]);

  const thrown = flight(() => {
    throw new Error("at once");
  }, [""]);
  await expect(thrown).rejects.toThrow("at once");
  await expect(flight(() => "after", [""])).resolves.toBe("after");
});
