import { ConvexClient, ConvexHttpClient } from "convex/browser";
import { anyApi, type FunctionReference } from "convex/server";
import { expect, test } from "vitest";
import { startDeployment } from "./deployment";
import { loans, schema, stages } from "./testing/loans";

type Query = FunctionReference<"query">;
type List = { results: { _id: string }[]; loadMore: (count: number) => unknown };

const api = anyApi.loans!;
const LOANS = 60;

/** Numbers from 0 to the limit, the same in every run. */
function makeRandom(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (state * 48271) % 0x7fffffff;
    return state % limit;
  };
}

test("live results equal fresh ones after any changes, and growing lists neither lose nor repeat a row", async () => {
  const deployment = await startDeployment({ modules: { loans }, schema, memoryBytes: 100_000 });
  const writer = new ConvexHttpClient(deployment.url);
  const reader = new ConvexClient(deployment.url, { logger: false });
  const random = makeRandom(7);
  for (let number = 0; number < LOANS; number++) await writer.mutation(api.add!, { number });

  const queries: [Query, object][] = [
    ...Array.from({ length: LOANS }, (_, number): [Query, object] => [api.get!, { number }]),
    ...stages.map((stage): [Query, object] => [api.ofStage!, { stage, above: 20_000_000 + random(6000), count: 4 }]),
    [api.search!, { text: "fam", officer: "officer 3" }],
  ];
  const live: unknown[] = [];
  for (const [index, [reference, args]] of queries.entries()) {
    reader.onUpdate(reference, args, (value) => (live[index] = value));
  }
  const lists = stages.map((stage) => {
    const show = { shown: undefined as List | undefined };
    const options = { initialNumItems: 3 };
    reader.onPaginatedUpdate_experimental(
      api.large!,
      { stage, above: 0 },
      options,
      (list) => (show.shown = list as never),
    );
    return show;
  });

  for (let round = 0; round < 7; round++) {
    for (let step = 0; step < 25; step++) {
      const number = random(LOANS);
      const kind = random(8);
      if (kind === 0) await writer.mutation(api.remove!, { number });
      else if (kind < 3) await writer.mutation(api.add!, { number });
      else await writer.mutation(api.touch!, { number, stage: stages[random(6)], updatedAt: random(1000) });
    }
    const fresh: unknown[] = [];
    for (const [reference, args] of queries) fresh.push(await writer.query(reference, args));
    await expect.poll(() => live).toEqual(fresh);
    for (const [index, stage] of stages.entries()) {
      const all = (await writer.query(api.ofStage!, { stage, above: 0, count: LOANS })) as { _id: string }[];
      const shown = () => lists[index]!.shown!.results.map((loan) => loan._id);
      await expect.poll(shown).toEqual(all.slice(0, shown().length).map((loan) => loan._id));
      if (round > 2) lists[index]!.shown!.loadMore(2);
    }
  }
  expect(lists.some(({ shown }) => shown!.results.length > 5)).toBe(true);
  await reader.close();
  await deployment.close();
});
