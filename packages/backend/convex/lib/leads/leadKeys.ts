import { externalIdKey, placeKey } from "@velto/leads/read-lead";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { wayOf } from "../loan/loanPeople";
import type { LoanChange } from "../triggers";

type Loan = Doc<"newLoans">;
type Person = Pick<Doc<"loanPeople">, "email" | "mobilePhone">;

export function personKeys({ email, mobilePhone }: Person): { email?: string; phone?: string } {
  return {
    ...(email?.trim() && { email: `mail:${wayOf(email)}` }),
    ...(mobilePhone && { phone: `phone:${mobilePhone}` }),
  };
}

async function keysOf(ctx: QueryCtx, loan: Loan): Promise<Set<string>> {
  const people = await ctx.db
    .query("loanPeople")
    .withIndex("by_loanId_position", (q) => q.eq("loanId", loan._id))
    .collect();
  const home = loan.subjectPropertyId && (await ctx.db.get(loan.subjectPropertyId));
  const { leadSourceId, externalId } = loan.acquisition ?? {};
  const keys = [
    ...people.flatMap((person) => Object.values(personKeys(person))),
    placeKey(home || undefined),
    leadSourceId && externalId ? externalIdKey(leadSourceId, externalId) : undefined,
  ];
  return new Set(keys.filter((key) => key !== undefined));
}

/** Stores by which texts a loan is found when the same lead comes again. */
export async function updateLeadKeys(
  ctx: MutationCtx,
  { loanId, oldLoan, newLoan: loan, rows }: LoanChange,
): Promise<void> {
  const isSame = (row: LoanChange["rows"][number]) =>
    (row.table !== "loanPeople" && row.table !== "loanProperties") || saysOf(row.oldDoc) === saysOf(row.newDoc);
  if (acquiredAs(oldLoan) === acquiredAs(loan) && rows.every(isSame)) return;
  const keys = loan ? await keysOf(ctx, loan) : new Set<string>();
  const stored = await ctx.db
    .query("leadKeys")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .collect();
  for (const row of stored) if (!keys.delete(row.key)) await ctx.db.delete(row._id);
  for (const key of keys) await ctx.db.insert("leadKeys", { orgId: loan!.orgId, loanId, key });
}

const acquiredAs = (loan: Loan | null): string =>
  JSON.stringify([loan?.acquisition?.leadSourceId, loan?.acquisition?.externalId, loan?.subjectPropertyId]);

/** Some sources give one telephone number for many leads. */
const MOST_KNOWN = 100;

type Related = Doc<"loanPeople"> | Doc<"loanProperties">;

const saysOf = (row: Related | null): string =>
  row ? JSON.stringify("streetAddress" in row ? [row.streetAddress, row.zip] : Object.values(personKeys(row))) : "";

/** The latest of the loans that are known by a key and for which `counts` holds. */
export async function loanWithKey(
  { db }: QueryCtx,
  orgId: Id<"organizations">,
  key: string,
  counts: (loan: Loan) => boolean,
): Promise<Loan | null> {
  const rows = db.query("leadKeys").withIndex("by_orgId_key", (q) => q.eq("orgId", orgId).eq("key", key));
  for (const { loanId } of await rows.order("desc").take(MOST_KNOWN)) {
    const loan = await db.get(loanId);
    if (loan && counts(loan)) return loan;
  }
  return null;
}
