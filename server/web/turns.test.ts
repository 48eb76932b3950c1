import { expect, test } from "vitest";
import { createTurns } from "./turns";

test("a few run, a few wait in order, the rest is refused", async () => {
  const inTurn = createTurns(2, 3, () => new Error("full"));
  const ends: (() => void)[] = [];
  const begun: number[] = [];
  const work = [0, 1, 2, 3, 4, 5].map((index) =>
    inTurn(async () => {
      begun.push(index);
      await new Promise<void>((end) => ends.push(end));
      if (index === 1) throw new Error("failed");
      return index;
    }).catch((error: Error) => error.message),
  );
  expect(await work[5]).toBe("full");
  for (const running of [
    [0, 1],
    [0, 1, 2],
    [0, 1, 2, 3],
  ]) {
    expect(begun).toEqual(running);
    ends.shift()!();
    await new Promise((resolve) => setImmediate(resolve));
  }
  for (const end of ends.splice(0)) end();
  await new Promise((resolve) => setImmediate(resolve));
  for (const end of ends) end();
  expect(await Promise.all(work)).toEqual([0, "failed", 2, 3, 4, "full"]);
});
