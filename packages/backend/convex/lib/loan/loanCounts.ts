import { belongsToLoanView } from "@velto/loan/views/views";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

type Counted = Pick<
  Doc<"newLoans">,
  "orgId" | "teamId" | "assignedLoanOfficerId" | "leadSourceId" | "state" | "stage" | "qualifiedPriority" | "closedAt"
>;

export const orgScope = (id: Id<"organizations">) => `org:${id}`;
export const teamScope = (id: Id<"teams">) => `team:${id}`;
export const memberScope = (id: Id<"organizationMemberships">) => `member:${id}`;

/** Scopes whose lists hold the loan. */
function countScopes(loan: Counted): string[] {
  const scopes = [orgScope(loan.orgId), teamScope(loan.teamId)];
  return loan.assignedLoanOfficerId ? [...scopes, memberScope(loan.assignedLoanOfficerId)] : scopes;
}

const COUNTED_VIEWS = { all: "all", qualified: "qualified", inProcess: "in-process" } as const;
type Counts = Record<keyof typeof COUNTED_VIEWS, number>;

/** Collects what changes add to the totals of lists and lead sources, so that each total is written once. */
export class LoanCounting {
  private readonly scopes = new Map<string, Counts>();
  private readonly sources = new Map<Id<"leadProviders">, number>();

  change(before: Counted | null, after: Counted | null): void {
    if (before) this.add(before, -1);
    if (after) this.add(after, 1);
  }

  private add(loan: Counted, sign: 1 | -1): void {
    for (const scope of countScopes(loan)) {
      const counts = this.scopes.get(scope) ?? { all: 0, qualified: 0, inProcess: 0 };
      this.scopes.set(scope, counts);
      for (const [name, view] of Object.entries(COUNTED_VIEWS) as [keyof Counts, "all"][])
        if (belongsToLoanView(loan, view)) counts[name] += sign;
    }
    if (loan.leadSourceId) this.sources.set(loan.leadSourceId, (this.sources.get(loan.leadSourceId) ?? 0) + sign);
  }

  async store(ctx: MutationCtx): Promise<void> {
    for (const [scope, change] of this.scopes) {
      if (!change.all && !change.qualified && !change.inProcess) continue;
      const row = await ctx.db
        .query("loanCounts")
        .withIndex("by_scope", (q) => q.eq("scope", scope))
        .unique();
      if (!row) await ctx.db.insert("loanCounts", { scope, ...change });
      else {
        await ctx.db.patch(row._id, {
          all: row.all + change.all,
          qualified: row.qualified + change.qualified,
          inProcess: row.inProcess + change.inProcess,
        });
      }
    }
    for (const [id, change] of this.sources) {
      const source = change !== 0 && (await ctx.db.get(id));
      if (source) await ctx.db.patch(source._id, { loanCount: source.loanCount + change });
    }
  }
}
