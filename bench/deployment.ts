import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexClient, ConvexHttpClient } from "convex/browser";
import { anyApi, type FunctionReference } from "convex/server";
import { convexTest } from "convex-test";
import { WebSocket } from "ws";
import { startApart, type Apart } from "../server/deployment/testing/apart";
import { loans, OFFICERS, schema, stages } from "../server/deployment/testing/loans";
import { atMost, type Figure, median } from "./lib/figures";

// The bench starts itself once more as the server, so that the server's memory can be told apart.
if (process.argv[2] === "serve") await import("../server/deployment/testing/child");

const LOANS = 10_000;
const WRITES = 1_000;
const JOBS = 5_000;
const MESSAGES = 300_000;
const api = anyApi.loans!;

const watched = Array.from({ length: 199 }, (_, index) => index * 47);

/** The 300 queries that one person's windows keep open: records, lists, filtered lists and a search. */
const queries: [FunctionReference<"query">, Record<string, unknown>][] = [
  ...watched.map((number) => [api.get!, { number }] as const),
  ...Array.from({ length: OFFICERS }, (_, index) => [api.ofOfficer!, page({ officer: `officer ${index}` })] as const),
  ...Array.from(
    { length: 50 },
    (_, index) =>
      [api.large!, page({ stage: stages[index % stages.length], above: 20_000_000 + index * 10_000 })] as const,
  ),
  [api.search!, { text: "family1", officer: "officer 1" }] as const,
].map(([reference, args]) => [reference as FunctionReference<"query">, args]);

function page(args: object) {
  return { ...args, paginationOpts: { cursor: null, numItems: 20 } };
}

export async function run(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "velto-bench-"));
  const program = import.meta.filename;
  const first = await startApart(program, folder);
  const admin = new ConvexHttpClient(first.url);
  (admin as unknown as { setAdminAuth(key: string): void }).setAdminAuth("key");
  await admin.query(api.get!, { number: 1 });
  for (let from = 0; from < LOANS; from += 1000) await admin.mutation(api.fill!, { from, to: from + 1000 });
  await stop(first);

  const start = performance.now();
  const server = await startApart(program, folder);
  await new ConvexHttpClient(server.url).query(api.get!, { number: 1 });
  const ready = performance.now() - start;
  try {
    const delays = await measureUpdates(server.url);
    const memory = await memoryOf(server);
    const jobs = await measureJobs(server.url);
    const anew = await runAnew();
    const median = delays[delays.length >> 1]!;
    const slow = delays[Math.floor(delays.length * 0.99)]!;
    return [
      atMost("Change until live queries show it, median", median, 8, { digits: 1 }),
      atMost("Change until live queries show it, 99 %", slow, 25, { digits: 1 }),
      { name: "Live update against 300 queries run anew", ...ratio(anew / median, 100) },
      atMost("Start with 10,000 loans", ready, 1000),
      atMost("Memory after the run", memory, 400, { unit: "MB" }),
      atMost(`Longest wait of a small query, ${JOBS.toLocaleString("en-US")} jobs due at once`, jobs, 100),
      ...(await measureMessages(program)),
    ];
  } finally {
    await stop(server);
    rmSync(folder, { recursive: true });
  }
}

async function memoryOf({ process }: Apart): Promise<number> {
  process.send("memory");
  const [{ memory }] = (await once(process, "message")) as [{ memory: number }];
  return memory / 2 ** 20;
}

/** The longest time that a small query takes while the work is going on. */
async function longestWait(url: string, work: Promise<unknown>): Promise<number> {
  const client = new ConvexHttpClient(url);
  let isDone = false;
  void work.finally(() => (isDone = true));
  let longest = 0;
  while (!isDone) {
    const start = performance.now();
    await client.query(api.setting!, {});
    longest = Math.max(longest, performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  return longest;
}

async function measureJobs(url: string): Promise<number> {
  const client = new ConvexHttpClient(url);
  const allWritten = async () => {
    while ((await client.query(api.written!, {})) !== JOBS) await new Promise((resolve) => setTimeout(resolve, 100));
  };
  // No call may schedule more than a thousand.
  for (let count = 0; count < JOBS; count += 1000)
    await client.mutation(api.appendAllLater!, { count: 1000, delay: 2000 });
  return longestWait(url, allWritten());
}

/** A large table that a client needs right after the start, before its rows could be read. */
async function measureMessages(program: string): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "velto-bench-"));
  try {
    const first = await startApart(program, folder);
    const admin = new ConvexHttpClient(first.url);
    (admin as unknown as { setAdminAuth(key: string): void }).setAdminAuth("key");
    await admin.query(api.thread!, { thread: 7 });
    for (let from = 0; from < MESSAGES; from += 1000)
      await admin.mutation(api.fillMessages!, { from, to: from + 1000 });
    await stop(first);
    const server = await startApart(program, folder);
    const client = new ConvexHttpClient(server.url);
    const ask = async (thread: number) => {
      const start = performance.now();
      await client.query(api.thread!, { thread });
      return performance.now() - start;
    };
    const early = await ask(7);
    const wait = await longestWait(server.url, new Promise((later) => setTimeout(later, 2000)));
    const later: number[] = [];
    for (let thread = 0; thread < 3000; thread++) later.push(await ask(thread));
    const memory = await memoryOf(server);
    await stop(server);
    const count = MESSAGES.toLocaleString("en-US");
    return [
      atMost(`First conversation of ${count} messages after a start, against later ones`, early / median(later), 40, {
        unit: "times",
      }),
      atMost("Longest wait of a small query in the seconds after it", wait, 100),
      atMost(`Memory with ${count} messages of 2 kB, all read`, memory, 600, { unit: "MB" }),
    ];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function ratio(value: number, least: number) {
  return { value: `${value.toFixed(0)} times faster`, goal: `≥ ${least}`, ok: value >= least };
}

async function stop({ process }: Apart): Promise<void> {
  process.kill();
  await once(process, "exit");
}

/** One client watches, another one writes; each change counts until the watcher has its new record. */
async function measureUpdates(url: string): Promise<number[]> {
  const options = { webSocketConstructor: WebSocket as never };
  const watcher = new ConvexClient(url, options);
  const writer = new ConvexClient(url, options);
  let shown = (_updatedAt: number) => {};
  const first = queries.map(
    ([reference, args]) =>
      new Promise<void>((resolve) => {
        watcher.onUpdate(reference, args, (value: { updatedAt?: number }) => {
          resolve();
          if (value.updatedAt !== undefined) shown(value.updatedAt);
        });
      }),
  );
  await Promise.all(first);
  const delays: number[] = [];
  for (let write = 0; write < WRITES; write++) {
    const updatedAt = LOANS + write;
    const seen = new Promise<void>((resolve) => (shown = (value) => value === updatedAt && resolve()));
    const start = performance.now();
    await writer.mutation(api.touch!, {
      number: watched[write % watched.length],
      stage: stages[write % stages.length],
      updatedAt,
    });
    await seen;
    delays.push(performance.now() - start);
  }
  await Promise.all([watcher.close(), writer.close()]);
  return delays.sort((a, b) => a - b);
}

async function runAnew(): Promise<number> {
  const tester = convexTest({
    schema,
    modules: { "./_generated/api.js": async () => ({}), "./loans.ts": async () => loans },
  });
  const fill = api.fill as unknown as FunctionReference<"mutation">;
  await tester.mutation(fill, { from: 0, to: LOANS });
  const start = performance.now();
  for (const [reference, args] of queries) await tester.query(reference, args);
  return performance.now() - start;
}
