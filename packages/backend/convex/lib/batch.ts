import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";

// The triggers of a mutation (`triggers.ts`) run after each of its writes, or once after a batch of them.

/** Tables whose changes set off others. */
export const WATCHED = [
  "newLoans",
  "loanPeople",
  "loanProperties",
  "loanScenarios",
  "loanIncomes",
  "creditRequests",
  "smsMessages",
  "inboxItems",
] as const;
type Watched = (typeof WATCHED)[number];

/** `oldDoc` is null for a new row, `newDoc` for one that was deleted. */
export type Change<Table extends Watched = Watched> = {
  [Name in Table]: { table: Name; id: Id<Name>; oldDoc: Doc<Name> | null; newDoc: Doc<Name> | null };
}[Table];

/** Runs triggers. What `ctx` writes sets off more of them, what `plain` writes doesn't. */
type RunTriggers = (ctx: MutationCtx, plain: MutationCtx, changes: Change[]) => Promise<void>;

export class Batch {
  readonly plain: MutationCtx;
  private readonly runTriggers: RunTriggers;
  private changes = new Map<string, Change>();
  private open = 0;
  private isRunning = false;

  constructor(plain: MutationCtx, runTriggers: RunTriggers) {
    this.plain = plain;
    this.runTriggers = runTriggers;
  }

  add(ctx: MutationCtx, change: Change): Promise<void> {
    const earlier = this.changes.get(change.id);
    this.changes.set(change.id, earlier ? ({ ...change, oldDoc: earlier.oldDoc } as Change) : change);
    return this.run(ctx);
  }

  async hold<Result>(ctx: MutationCtx, work: () => Promise<Result>): Promise<Result> {
    this.open += 1;
    try {
      return await work();
    } finally {
      this.open -= 1;
      await this.run(ctx);
    }
  }

  private async run(ctx: MutationCtx): Promise<void> {
    // Totals are read and written again: of parallel writes, the first one's run includes the changes of the others.
    if (this.open > 0 || this.isRunning) return;
    this.isRunning = true;
    try {
      while (this.changes.size > 0) {
        const changes = [...this.changes.values()];
        this.changes = new Map();
        await this.runTriggers(ctx, this.plain, changes);
      }
    } finally {
      this.isRunning = false;
    }
  }
}

export const batches = new WeakMap<MutationCtx["db"], Batch>();

/** Runs triggers once after many writes. What the work itself reads from lists and totals is older. */
export function batch<Ctx extends MutationCtx, Result>(ctx: Ctx, work: (ctx: Ctx) => Promise<Result>): Promise<Result> {
  return batches.get(ctx.db)!.hold(ctx, () => work(ctx));
}

/** For writes that change no meaning, as when a field gets another name: copies and times stay as they are. */
export const withoutTriggers = (ctx: MutationCtx): MutationCtx => batches.get(ctx.db)?.plain ?? ctx;
