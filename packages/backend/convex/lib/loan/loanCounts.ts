import { belongsToLoanView } from "@velto/loan/views/views";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

type Counted = Pick<
  Doc<"newLoans">,
  "orgId" | "teamId" | "assignedLoanOfficerId" | "leadSourceId" | "state" | "stage" | "qualifiedPriority" | "closedAt"
>;

export const orgScope = (id: Id<"organizations">) => `org:${id}`;
export const teamScope = (id: Id<"teams">) => `team:${id}`;
export const memberScope = (id: Id<"organizationMemberships">) => `member:${id}`;

export const sourceScope = (id: Id<"leadProviders">) => `source:${id}`;

/** Scopes whose lists hold the loan. */
function countScopes(loan: Counted): string[] {
  const scopes = [orgScope(loan.orgId), teamScope(loan.teamId)];
  return loan.assignedLoanOfficerId ? [...scopes, memberScope(loan.assignedLoanOfficerId)] : scopes;
}

/** Closed loans are counted by the day. */
const dayAt = (time: number) => new Date(time).toISOString().slice(0, 10);
const closedOn = (scope: string, day: string) => `${scope} closed ${day}`;

const COUNTED_VIEWS = { all: "all", qualified: "qualified", inProcess: "in-process" } as const;
type Counts = Record<keyof typeof COUNTED_VIEWS, number>;

const sum = (one: Counts, other: Counts): Counts => ({
  all: one.all + other.all,
  qualified: one.qualified + other.qualified,
  inProcess: one.inProcess + other.inProcess,
});

const NONE: Counts = { all: 0, qualified: 0, inProcess: 0 };

/**
 * A total is the sum of so many rows, and a change writes to any of them. Two changes that meet in a row are tried again, on
 * a hosted deployment four times at most: in a single one an import would lose leads to everybody who works meanwhile.
 */
const PARTS = 8;

export async function countsOf({ db }: QueryCtx, scope: string): Promise<Counts> {
  const parts = await db
    .query("loanCounts")
    .withIndex("by_scope_part", (q) => q.eq("scope", scope))
    .collect();
  return parts.reduce(sum, NONE);
}

const DAY = 86_400_000;

/** How many loans were closed on the whole days of a period, and the parts of days at its ends. */
export async function closedBetween({ db }: QueryCtx, scope: string, { from, to }: { from: number; to: number }) {
  const first = Math.ceil(from / DAY) * DAY;
  const end = to === Infinity ? to : Math.floor(to / DAY) * DAY;
  const days = await db
    .query("loanCounts")
    .withIndex("by_scope_part", (q) =>
      q.gte("scope", closedOn(scope, dayAt(first))).lt("scope", closedOn(scope, end === Infinity ? "~" : dayAt(end))),
    )
    .collect();
  const ends = [{ from, to: first - 1 }, ...(end === Infinity ? [] : [{ from: end, to }])];
  return { count: days.reduce(sum, NONE).all, ends };
}

/** Collects what changes add to the totals of lists and lead sources, so that each total is written once. */
export class LoanCounting {
  private readonly scopes = new Map<string, Counts>();

  change(before: Counted | null, after: Counted | null): void {
    if (before) this.count(before, -1);
    if (after) this.count(after, 1);
  }

  private count(loan: Counted, sign: 1 | -1): void {
    const views = Object.entries(COUNTED_VIEWS).map(([name, view]) => [name, belongsToLoanView(loan, view) ? sign : 0]);
    const change = Object.fromEntries(views) as Counts;
    for (const scope of countScopes(loan)) {
      this.add(scope, change);
      if (belongsToLoanView(loan, "closed")) this.add(closedOn(scope, dayAt(loan.closedAt!)), { ...NONE, all: sign });
    }
    // Counted in any state and stage.
    if (loan.leadSourceId) this.add(sourceScope(loan.leadSourceId), { ...NONE, all: sign });
  }

  private add(scope: string, change: Counts): void {
    this.scopes.set(scope, sum(this.scopes.get(scope) ?? NONE, change));
  }

  async store({ db }: MutationCtx): Promise<void> {
    // The same for all leads of an import's step: the clock stands still while a change runs.
    const part = Date.now() % PARTS;
    for (const [scope, change] of this.scopes) {
      if (!change.all && !change.qualified && !change.inProcess) continue;
      const row = await db
        .query("loanCounts")
        .withIndex("by_scope_part", (q) => q.eq("scope", scope).eq("part", part))
        .unique();
      if (row) await db.patch(row._id, sum(row, change));
      else await db.insert("loanCounts", { scope, part, ...change });
    }
  }
}
