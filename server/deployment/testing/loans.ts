import { setImmediate } from "node:timers";
import {
  anyApi,
  type DataModelFromSchemaDefinition,
  type GenericQueryCtx,
  defineSchema,
  defineTable,
  internalMutationGeneric,
  mutationGeneric,
  paginationOptsValidator,
  queryGeneric,
} from "convex/server";
import { v } from "convex/values";

/** Rows as large as a loan of the program, and the kinds of queries that its screens keep open. */
const loan = v.object({
  number: v.number(),
  officer: v.string(),
  stage: v.string(),
  borrower: v.string(),
  amountCents: v.number(),
  updatedAt: v.number(),
  details: v.record(v.string(), v.string()),
});

const message = v.object({ thread: v.number(), sentAt: v.number(), isRead: v.boolean(), body: v.string() });

export const schema = defineSchema({
  messages: defineTable(message).index("by_thread", ["thread", "sentAt"]).index("by_isRead", ["isRead", "thread"]),
  settings: defineTable({ name: v.string() }),
  loans: defineTable(loan)
    .index("by_number", ["number"])
    .index("by_officer", ["officer", "updatedAt"])
    .index("by_stage", ["stage", "updatedAt"])
    .searchIndex("search_borrower", { searchField: "borrower", filterFields: ["officer"] }),
});

export const stages = ["lead", "application", "processing", "underwriting", "closing", "funded"];
export const OFFICERS = 50;

function makeLoan(number: number) {
  return {
    number,
    officer: `officer ${number % OFFICERS}`,
    stage: stages[(number * 7) % stages.length]!,
    borrower: `Borrower${number} Family${number % 997}`,
    amountCents: 20_000_000 + number * 100,
    updatedAt: number,
    details: Object.fromEntries(
      Array.from({ length: 35 }, (_, index) => [`field${index}`, `value ${index} of the loan ${number} here`]),
    ),
  };
}

function findLoan({ db }: GenericQueryCtx<DataModelFromSchemaDefinition<typeof schema>>, number: number) {
  return db
    .query("loans")
    .withIndex("by_number", (q) => q.eq("number", number))
    .unique();
}

export const loans = {
  fill: internalMutationGeneric({
    args: { from: v.number(), to: v.number() },
    handler: async (ctx, { from, to }) => {
      for (let number = from; number < to; number++) await ctx.db.insert("loans", makeLoan(number));
    },
  }),
  add: mutationGeneric({
    args: { number: v.number() },
    handler: async (ctx, { number }) => {
      if (!(await findLoan(ctx, number))) await ctx.db.insert("loans", makeLoan(number));
    },
  }),
  append: mutationGeneric({
    args: { number: v.number() },
    handler: async (ctx, { number }) => {
      await ctx.db.insert("loans", makeLoan(number));
    },
  }),
  appendLater: mutationGeneric({
    args: { number: v.number(), delay: v.number() },
    handler: async (ctx, { number, delay }) => {
      await ctx.scheduler.runAfter(delay, anyApi.loans!.append!, { number });
    },
  }),
  appendAllLater: mutationGeneric({
    args: { count: v.number(), delay: v.number() },
    handler: async (ctx, { count, delay }) => {
      for (let job = 0; job < count; job++) await ctx.scheduler.runAfter(delay, anyApi.loans!.write!, {});
    },
  }),
  write: mutationGeneric(async (ctx) => {
    await ctx.db.insert("settings", { name: "written by a job" });
  }),
  written: queryGeneric(async (ctx) => (await ctx.db.query("settings").collect()).length),
  setting: queryGeneric((ctx) => ctx.db.query("settings").first()),
  fillMessages: internalMutationGeneric({
    args: { from: v.number(), to: v.number() },
    handler: async (ctx, { from, to }) => {
      for (let sentAt = from; sentAt < to; sentAt++) {
        const body = `Message ${sentAt}. ${"What a person writes to another one about a loan. ".repeat(40)}`;
        await ctx.db.insert("messages", { thread: sentAt % 3000, sentAt, isRead: sentAt % 7 > 0, body });
      }
    },
  }),
  thread: queryGeneric({
    args: { thread: v.number() },
    handler: async (ctx, { thread }) =>
      (
        await ctx.db
          .query("messages")
          .withIndex("by_thread", (q) => q.eq("thread", thread))
          .collect()
      ).length,
  }),
  loop: mutationGeneric(async (ctx) => {
    await ctx.db.insert("loans", makeLoan(0));
    for (;;);
  }),
  /** What becomes of a thread that has used up its memory. */
  hoard: mutationGeneric(
    () =>
      new Promise<never>(() => {
        setImmediate(() => {
          throw Object.assign(new Error("No memory is left."), { code: "ERR_WORKER_OUT_OF_MEMORY" });
        });
      }),
  ),
  numbers: queryGeneric(async (ctx) => (await ctx.db.query("loans").collect()).map((loan) => loan.number)),
  remove: mutationGeneric({
    args: { number: v.number() },
    handler: async (ctx, { number }) => {
      const loan = await findLoan(ctx, number);
      if (loan) await ctx.db.delete("loans", loan._id);
    },
  }),
  touch: mutationGeneric({
    args: { number: v.number(), stage: v.string(), updatedAt: v.number() },
    handler: async (ctx, { number, stage, updatedAt }) => {
      const loan = await findLoan(ctx, number);
      if (loan) await ctx.db.patch("loans", loan._id, { stage, updatedAt });
    },
  }),
  get: queryGeneric({
    args: { number: v.number() },
    handler: (ctx, { number }) => findLoan(ctx, number),
  }),
  ofOfficer: queryGeneric({
    args: { officer: v.string(), paginationOpts: paginationOptsValidator },
    handler: (ctx, { officer, paginationOpts }) =>
      ctx.db
        .query("loans")
        .withIndex("by_officer", (q) => q.eq("officer", officer))
        .order("desc")
        .paginate(paginationOpts),
  }),
  ofStage: queryGeneric({
    args: { stage: v.string(), above: v.number(), count: v.number() },
    handler: (ctx, { stage, above, count }) =>
      ctx.db
        .query("loans")
        .withIndex("by_stage", (q) => q.eq("stage", stage))
        .filter((q) => q.gt(q.field("amountCents"), above))
        .take(count),
  }),
  large: queryGeneric({
    args: { stage: v.string(), above: v.number(), paginationOpts: paginationOptsValidator },
    handler: (ctx, { stage, above, paginationOpts }) =>
      ctx.db
        .query("loans")
        .withIndex("by_stage", (q) => q.eq("stage", stage))
        .filter((q) => q.gt(q.field("amountCents"), above))
        .paginate(paginationOpts),
  }),
  search: queryGeneric({
    args: { text: v.string(), officer: v.string() },
    handler: (ctx, { text, officer }) =>
      ctx.db
        .query("loans")
        .withSearchIndex("search_borrower", (q) => q.search("borrower", text).eq("officer", officer))
        .take(20),
  }),
};
