import { readdirSync, readFileSync } from "node:fs";
import { isBuiltin } from "node:module";
import { resolve } from "node:path";
import { createContext, runInContext } from "node:vm";
import { ConvexHttpClient } from "convex/browser";
import {
  anyApi,
  defineSchema,
  defineTable,
  mutationGeneric,
  paginationOptsValidator,
  type PaginationResult,
  queryGeneric,
} from "convex/server";
import { v } from "convex/values";
import { build, type Rolldown } from "vite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type Deployment, startDeployment } from "./deployment";

// What runs here runs on a hosted deployment, too: its rules, each with what it refuses.

const schema = defineSchema({
  rows: defineTable({ number: v.optional(v.number()), text: v.optional(v.string()), data: v.optional(v.any()) })
    .index("by_number", ["number"])
    .searchIndex("search_text", { searchField: "text", filterFields: ["number"] }),
});

const api = anyApi.rows!;
const wait = () => new Promise<void>((done) => void setTimeout(done, 1));
const nested = (levels: number): unknown => (levels === 0 ? 1 : [nested(levels - 1)]);
const fields = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [`f${index}`, 1]));

const uses = {
  timer: wait,
  fetch: () => fetch("http://127.0.0.1:1"),
  buffer: () => Buffer.from("text"),
  "8192 entries": () => Array.from({ length: 8192 }, () => "[,"),
  "8193 entries": () => Array.from({ length: 8193 }, () => 1),
  "64 levels": () => nested(64),
  "65 levels": () => nested(65),
  "16 MiB": () => "x".repeat(16 << 20),
};
type Use = keyof typeof uses;

const rows = {
  add: mutationGeneric({
    args: { number: v.optional(v.number()), text: v.optional(v.string()), data: v.optional(v.any()) },
    handler: (ctx, row) => ctx.db.insert("rows", row),
  }),
  addMany: mutationGeneric({
    args: { count: v.number() },
    handler: async (ctx, { count }) => {
      for (let number = 0; number < count; number++) await ctx.db.insert("rows", { number });
    },
  }),
  count: queryGeneric(async (ctx) => (await ctx.db.query("rows").collect()).length),
  use: queryGeneric({ args: { what: v.string() }, handler: async (_ctx, { what }) => uses[what as Use]() }),
  clock: queryGeneric(async (ctx) => {
    const begun = performance.now();
    const times = [Date.now()];
    while (performance.now() < begun + 3) await ctx.auth.getUserIdentity();
    return [...times, Date.now(), new Date().getTime(), new Date(5).getTime(), Number(new Date() instanceof Date)];
  }),
  page: queryGeneric({
    args: { above: v.number(), paginationOpts: paginationOptsValidator },
    handler: (ctx, { above, paginationOpts }) =>
      ctx.db
        .query("rows")
        .withIndex("by_number")
        .filter((q) => q.gt(q.field("number"), above))
        .paginate(paginationOpts),
  }),
  search: queryGeneric({
    args: { text: v.string(), filters: v.number() },
    handler: async (ctx, { text, filters }) => {
      const found = ctx.db.query("rows").withSearchIndex("search_text", (q) => {
        let search = q.search("text", text);
        for (let filter = 0; filter < filters; filter++) search = search.eq("number", 7) as typeof search;
        return search;
      });
      return (await found.collect()).map((row) => row.text as string);
    },
  }),
  plan: mutationGeneric({
    args: { name: v.string(), delay: v.number(), args: v.any() },
    handler: (ctx, { name, delay, args }) => ctx.scheduler.runAfter(delay, anyApi.rows![name]!, args as object),
  }),
  cancel: mutationGeneric({ args: { id: v.string() }, handler: (ctx, { id }) => ctx.scheduler.cancel(id as never) }),
  spoilJob: mutationGeneric(async (ctx) => {
    await ctx.db.delete((await ctx.scheduler.runAfter(60_000, api.add!, {})) as never);
  }),
  data: queryGeneric(async (ctx) => (await ctx.db.query("rows").order("desc").first())?.data as unknown),
};

let deployment: Deployment;
let client: ConvexHttpClient;
const warn = vi.spyOn(console, "warn");
beforeAll(async () => {
  vi.spyOn(console, "error").mockReturnValue();
  warn.mockReturnValue();
  deployment = await startDeployment({ modules: { rows }, schema });
  client = new ConvexHttpClient(deployment.url);
});
afterAll(async () => {
  await deployment.close();
  vi.restoreAllMocks();
});

test("all functions load with nothing but the language and the web's own parts", async () => {
  const folder = resolve(import.meta.dirname, "../../packages/backend/convex");
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" })
    // Tests and their helpers have a second dot in their names, and aren't deployed.
    .filter((file) => /^(?!_generated)[^.]*\.ts$/.test(file))
    .map((file) => resolve(folder, file))
    .filter((file) => !readFileSync(file, "utf8").startsWith('"use node"'));
  expect(files.length).toBeGreaterThan(100);
  const entry = "all-functions";
  const output = (await build({
    configFile: false,
    logLevel: "error",
    resolve: { tsconfigPaths: true },
    build: {
      write: false,
      minify: false,
      target: "esnext",
      rollupOptions: { input: entry, output: { format: "iife" } },
    },
    plugins: [
      {
        name: entry,
        enforce: "pre",
        resolveId(source, importer) {
          if (isBuiltin(source)) throw new Error(`${importer} needs ${source}, which only "use node" actions have.`);
          return source === entry ? entry : undefined;
        },
        load: (id) =>
          id === entry
            ? `${files.map((file, index) => `import * as m${index} from ${JSON.stringify(file)};`).join("\n")}
               globalThis.loaded = [${files.map((_, index) => `m${index}`).join()}];`
            : undefined,
      },
    ],
  })) as Rolldown.RolldownOutput;
  const there = { console, crypto, process: { env: {} }, TextDecoder, TextEncoder, URL, URLSearchParams, atob, btoa };
  const web = { AbortController, Blob, FormData, Headers, ReadableStream, Request, Response, TransformStream };
  const context = createContext({ ...there, ...web }) as { loaded?: object[] };
  runInContext((output.output[0] as { code: string }).code, context);
  expect(context.loaded).toHaveLength(files.length);
});

test.for<[Use, string]>([
  ["timer", "can't use setTimeout()"],
  ["fetch", "can't use fetch()"],
  ["buffer", "undefined"],
  ["8192 entries", "taken"],
  ["8193 entries", "more than 8192 entries"],
  ["64 levels", "taken"],
  ["65 levels", "more than 64 levels"],
  ["16 MiB", "larger than 16 MiB"],
])("a query with %s: %s", async ([what, outcome]) => {
  const told = client.query(api.use!, { what }).then(
    () => "taken",
    (error: Error) => error.message,
  );
  expect(await told).toContain(outcome);
});

test("the clock stands still while a query runs", async () => {
  const [first, second, third, ...others] = (await client.query(api.clock!, {})) as number[];
  expect([second, third]).toEqual([first, first]);
  expect(others).toEqual([5, 1]);
});

test("rows have a largest size and shape, and those of the system belong to it", async () => {
  for (const [data, refusal] of [
    ["漢".repeat(400_000), "larger than 1 MiB"],
    [Array.from({ length: 8193 }, () => 1), "more than 8192 entries"],
    [fields(1025), "or 1024 fields"],
    [nested(16), "more than 16 levels"],
  ] as const)
    await expect(client.mutation(api.add!, { data })).rejects.toThrow(refusal);
  for (const data of [fields(1024), nested(15)]) await client.mutation(api.add!, { data });
  await expect(client.mutation(api.spoilJob!, {})).rejects.toThrow('Rows of "_scheduled_functions" can\'t be changed');
});

test("a job gets its arguments as they were given, and only what can be run is planned", async () => {
  const data = { whole: 12n, none: Number.NaN, bytes: new Uint8Array([1, 2]).buffer, long: "x".repeat(900_000) };
  const plan = (name: string, delay: number, args: object = {}) =>
    client.mutation(api.plan!, { name, delay, args }) as Promise<string>;
  const id = await plan("add", 0, { data });
  await expect.poll(() => client.query(api.data!, {})).toEqual(data);
  await expect(plan("missing", 0)).rejects.toThrow("Could not find");
  await expect(plan("add", 6 * 365 * 24 * 3600 * 1000)).rejects.toThrow("years ahead");
  // As long as its run is remembered, and after.
  for (const job of [id, `${id.slice(0, -1)}${id.endsWith("0") ? 1 : 0}`])
    await client.mutation(api.cancel!, { id: job });
});

test("half-typed words lead to the first 64 words of all companies, and eight filters are the most", async () => {
  for (let word = 0; word < 70; word++)
    await client.mutation(api.add!, { text: `lak${100 + word}`, number: word < 60 ? 1 : 7 });
  const search = (text: string, filters = 1) => client.query(api.search!, { text, filters }) as Promise<string[]>;
  expect((await search("lak")).toSorted()).toEqual(["lak160", "lak161", "lak162", "lak163"]);
  expect(await search("lak169")).toEqual(["lak169"]);
  expect(await search(`${"other ".repeat(16)} lak169`)).toEqual([]);
  await expect(search("lak", 9)).rejects.toThrow("8 filters at most");
});

test("one call reads and writes so much, and a page that comes to its end says so", async () => {
  const before = (await client.query(api.count!, {})) as number;
  await expect(client.mutation(api.addMany!, { count: 16_001 })).rejects.toThrow("came to 16001 rows written");
  for (const count of [16_000, 16_000 - before]) await client.mutation(api.addMany!, { count });
  expect(await client.query(api.count!, {})).toBe(32_000);
  await client.mutation(api.add!, {});
  await expect(client.query(api.count!, {})).rejects.toThrow("'rows:count' came to 32001 rows read");
  // The log warns once when a limit is half used up.
  expect(warn.mock.calls.filter(([text]) => String(text).startsWith("'rows:count' came to"))).toHaveLength(1);

  type Page = PaginationResult<{ number: number }>;
  const read = (above: number, paginationOpts: object) =>
    client.query(api.page!, {
      above,
      paginationOpts: { cursor: null, numItems: 2, ...paginationOpts },
    }) as Promise<Page>;
  // A list whose condition drops nearly everything gives up in time, goes on from there, and can be read in halves.
  for (const most of [{ maximumRowsRead: 20_000 }, { maximumBytesRead: 2_000_000 }]) {
    const first = await read(15_998, most);
    expect(first).toMatchObject({ page: [], isDone: false, pageStatus: "SplitRequired" });
    const half = await read(15_998, { ...most, endCursor: first.splitCursor });
    expect(half).toMatchObject({ page: [], continueCursor: first.splitCursor, pageStatus: null });
    // A full page can't tell that no row follows.
    for (const numItems of [1, 2])
      expect(await read(15_998, { cursor: first.continueCursor, numItems })).toMatchObject({
        page: [{ number: 15_999 }],
        isDone: numItems === 2,
      });
  }
});
