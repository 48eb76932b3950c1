import { expect, test } from "vitest";
import { createNewest } from "./use-newest";

test("an older choice fails in silence, the newest one and other things don't", async () => {
  const follow = createNewest();
  const told: string[] = [];
  const refusals: (() => void)[] = [];
  const choose = (name: string, thing?: string) =>
    follow(new Promise((_, refuse) => refusals.push(refuse)), () => told.push(name), thing);
  choose("first rate");
  choose("amount", "amount");
  choose("second rate");
  for (const refuse of refusals) refuse();
  await Promise.resolve();
  expect(told).toEqual(["amount", "second rate"]);
});
