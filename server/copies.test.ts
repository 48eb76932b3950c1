import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { anyApi, defineSchema, defineTable, mutationGeneric, queryGeneric } from "convex/server";
import { v } from "convex/values";
import { expect, test } from "vitest";
import { bringBack, copyStores } from "./copies";
import { startDeployment } from "./deployment/deployment";
import { loans, schema as known } from "./deployment/testing/loans";

const api = anyApi.loans!;
const schema = defineSchema({ ...known.tables, watch: defineTable(v.any()) });
const watch = {
  begin: mutationGeneric(({ db }) => db.insert("watch", { at: 1 })),
  read: queryGeneric(({ db }) => db.query("watch").first()),
};

test("a copy made amid writes is whole, and comes back as it was", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velto-copies-"));
  const place = (name: string) => join(folder, name);
  const start = (name: string) =>
    startDeployment({
      dataFolder: join(place(name), "deployment"),
      modules: { loans, watch },
      schema,
      adminKey: "key",
    });
  const numbers = (url: string) => new ConvexHttpClient(url).query(api.numbers!, {}) as Promise<number[]>;

  const deployment = await start("data");
  const client = new ConvexHttpClient(deployment.url);
  await client.mutation(anyApi.watch!.begin!, {});
  const answered: number[] = [];
  let isOver = false;
  const write = async (first: number) => {
    for (let number = first; !isOver; number += 4) {
      await client.mutation(api.append!, { number });
      answered.push(number);
    }
  };
  const writing = Promise.all([0, 1, 2, 3].map(write));
  const known: number[][] = [];
  for (const name of ["first", "second", "third"]) {
    const before = answered.length;
    await expect.poll(() => answered.length).toBeGreaterThan(before + 20);
    known.push([...answered]);
    await copyStores(place("data"), place(name), (file) => deployment.copyData(file));
  }
  isOver = true;
  await writing;
  await deployment.close();

  const [first] = known;
  const aside = bringBack(place("first"), place("data"), new Date(0))!;
  const restored = await start("data");
  const found = await numbers(restored.url);
  expect(found).toEqual(expect.arrayContaining(first!));
  expect(found.length).toBeLessThan(answered.length);
  const noted = await new ConvexHttpClient(restored.url).query(anyApi.watch!.read!, {});
  expect(noted, "the functions know that they go on from a copy").toMatchObject({ at: 1, isCopy: true });
  await restored.close();
  expect(readdirSync(join(aside, "deployment"))).toContain("data.sqlite");

  writeFileSync(join(place("second"), "deployment/data.sqlite"), "nothing", { flag: "r+" });
  expect(() => bringBack(place("second"), place("data"), new Date(1))).toThrow("is damaged");
  await expect(copyStores(place("data"), place("third"))).rejects.toThrow("is there already");
  const fails = () => Promise.reject(new Error("The disk is full."));
  await expect(copyStores(place("data"), place("fourth"), fails)).rejects.toThrow("is full");
  expect(readdirSync(folder)).not.toContain("fourth.part");
  rmSync(folder, { recursive: true });
});
