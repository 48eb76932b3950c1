import type { WithoutSystemFields } from "convex/server";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { getPurpose } from "@velto/loan/views/filters";
import { belongsToLoanView } from "@velto/loan/views/views";
import { formatLoanKey } from "@velto/loan/loan-key";
import { withoutAccents } from "../text";

type Loan = Doc<"newLoans">;
type LoanFields = WithoutSystemFields<Loan>;

/** Copies that lists read. They follow from the rest of the loan and its related rows and are never set by hand. */
type DerivedField =
  | "pipelineStatus"
  | "qualifiedPriority"
  | "contactSortAt"
  | "loanPurpose"
  | "leadSourceId"
  | "campaignId";
type RelatedField = "borrowerName" | "email" | "shortSummary" | "purpose" | "subjectPropertyState" | "searchText";

export type LoanPatch = Partial<Omit<LoanFields, DerivedField | RelatedField | "orgId">>;

const QUALIFIED_PRIORITIES = { qualified: 1, presented: 2, committed: 3 } as const;

function derivedFields(loan: Omit<LoanFields, DerivedField>): Pick<LoanFields, DerivedField> {
  const milestone = loan.salesMilestone;
  return {
    pipelineStatus: loan.submissionStatus ?? haltedStatus(loan) ?? loan.stage,
    qualifiedPriority:
      milestone && milestone in QUALIFIED_PRIORITIES
        ? QUALIFIED_PRIORITIES[milestone as keyof typeof QUALIFIED_PRIORITIES]
        : undefined,
    contactSortAt: loan.lastContactedAt ?? loan.updatedAt,
    loanPurpose: getPurpose(loan),
    leadSourceId: loan.acquisition?.leadSourceId,
    campaignId: loan.acquisition?.externalCampaignIdentifier,
  };
}

function haltedStatus({ stage, state }: Pick<Loan, "stage" | "state">): Loan["pipelineStatus"] | undefined {
  if (state !== "paused") return undefined;
  return stage === "underwriting" ? "suspended" : "onHold";
}

/** Writes a new loan's row. `createLoan` fills in what belongs to it. */
export async function insertLoan(
  ctx: MutationCtx,
  fields: Omit<LoanFields, DerivedField | RelatedField>,
): Promise<Id<"newLoans">> {
  const loan = { ...fields, borrowerName: "Unnamed Borrower", searchText: "" };
  const row = { ...loan, ...derivedFields(loan) };
  await countChange(ctx, null, row);
  return ctx.db.insert("newLoans", row);
}

/** The only way to change a loan's row: keeps its copies, its closing time and the counts of every scope right. */
export async function saveLoan(ctx: MutationCtx, loanId: Id<"newLoans">, patch: LoanPatch): Promise<void> {
  await writeLoan(ctx, loanId, patch);
}

async function writeLoan(
  ctx: MutationCtx,
  loanId: Id<"newLoans">,
  patch: LoanPatch & Partial<Pick<LoanFields, RelatedField>>,
): Promise<void> {
  const before = await ctx.db.get(loanId);
  if (!before) return;
  const now = Date.now();
  const changed = { ...before, updatedAt: now, ...patch };
  // A loan that leaves post-closing again keeps the time at which it was first funded.
  if (changed.stage === "postClosing" && before.stage !== "postClosing" && !("closedAt" in patch)) {
    changed.closedAt = now;
  }
  const after = { ...changed, ...derivedFields(changed) };
  await ctx.db.replace(loanId, after);
  await countChange(ctx, before, after);
}

/** Renews what the lists show of a loan's people, subject property and terms after one of them changed. */
export async function touchLoan(ctx: MutationCtx, loanId: Id<"newLoans">, patch: LoanPatch = {}): Promise<void> {
  const stored = await ctx.db.get(loanId);
  if (!stored) return;
  const loan = { ...stored, ...patch };
  const [people, property, scenario] = await Promise.all([
    ctx.db
      .query("loanPeople")
      .withIndex("by_loanId_position", (q) => q.eq("loanId", loanId))
      .collect(),
    loan.subjectPropertyId ? ctx.db.get(loan.subjectPropertyId) : null,
    loan.activeScenarioId ? ctx.db.get(loan.activeScenarioId) : null,
  ]);
  const borrowers = people.filter((person) => person.borrower);
  const primary = borrowers.find((person) => person.borrower?.isPrimary) ?? borrowers[0];
  await writeLoan(ctx, loanId, {
    ...patch,
    borrowerName: primary?.fullName || "Unnamed Borrower",
    email: primary?.email || undefined,
    primaryContactId: primary?.contactId,
    purpose: scenario?.purpose,
    shortSummary: summaryOf(scenario, property),
    subjectPropertyState: property?.state || undefined,
    searchText: searchTextOf(loan, people),
  });
}

const PURPOSES = { purchase: "purchase", refinance: "refinance", modification: "modification", other: "loan" } as const;

/** One line beside the borrower's name: "$417,000 purchase in Richmond". */
function summaryOf(scenario: Doc<"loanScenarios"> | null, property: Doc<"loanProperties"> | null): string | undefined {
  const cents = scenario?.baseLoanAmountCents ?? scenario?.noteAmountCents;
  const amount = cents ? `$${Math.round(cents / 100).toLocaleString("en-US")}` : undefined;
  const purpose = scenario?.purpose && PURPOSES[scenario.purpose.kind];
  if (!amount && !purpose) return undefined;
  const text = [amount, purpose ?? "loan", property?.city && `in ${property.city}`].filter(Boolean).join(" ");
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Names, addresses, phone digits and every spelling of the key, for the word search. */
function searchTextOf(loan: Pick<Loan, "teamIdentifier" | "loanNumber">, people: Doc<"loanPeople">[]): string {
  const { teamIdentifier, loanNumber } = loan;
  const padded = loanNumber.padStart(3, "0");
  const words = [formatLoanKey(loan), loanNumber, `${teamIdentifier}${loanNumber}`, `${teamIdentifier}${padded}`];
  for (const person of people) {
    words.push(person.fullName, withoutAccents(person.fullName), person.email ?? "");
    for (const phone of [person.mobilePhone, person.homePhone, person.workPhone]) words.push(...phoneWords(phone));
  }
  return [...new Set(words.filter(Boolean))].join(" ").toLowerCase();
}

function phoneWords(phone: string | undefined): string[] {
  const digits = phone?.replace(/\D/g, "").replace(/^1(?=\d{10}$)/, "") ?? "";
  return digits.length === 10 ? [digits, digits.slice(3), digits.slice(6)] : [digits];
}

type Counted = Pick<
  Loan,
  "orgId" | "teamId" | "assignedLoanOfficerId" | "leadSourceId" | "state" | "stage" | "qualifiedPriority" | "closedAt"
>;

/** Scopes whose lists hold the loan. */
function countScopes(loan: Counted | null): string[] {
  if (!loan) return [];
  const scopes = [orgScope(loan.orgId), teamScope(loan.teamId)];
  return loan.assignedLoanOfficerId ? [...scopes, memberScope(loan.assignedLoanOfficerId)] : scopes;
}

export const orgScope = (id: Id<"organizations">) => `org:${id}`;
export const teamScope = (id: Id<"teams">) => `team:${id}`;
export const memberScope = (id: Id<"organizationMemberships">) => `member:${id}`;

function contribution(loan: Counted | null, scope: string) {
  const counts = loan !== null && countScopes(loan).includes(scope);
  return {
    all: counts && belongsToLoanView(loan, "all") ? 1 : 0,
    qualified: counts && belongsToLoanView(loan, "qualified") ? 1 : 0,
    inProcess: counts && belongsToLoanView(loan, "in-process") ? 1 : 0,
  };
}

async function countChange(ctx: MutationCtx, before: Counted | null, after: Counted | null): Promise<void> {
  for (const scope of new Set([...countScopes(before), ...countScopes(after)])) {
    const [was, is] = [contribution(before, scope), contribution(after, scope)];
    const change = {
      all: is.all - was.all,
      qualified: is.qualified - was.qualified,
      inProcess: is.inProcess - was.inProcess,
    };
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
  if (before?.leadSourceId !== after?.leadSourceId) {
    await countLeadSource(ctx, before?.leadSourceId, -1);
    await countLeadSource(ctx, after?.leadSourceId, 1);
  }
}

async function countLeadSource(ctx: MutationCtx, id: Id<"leadProviders"> | undefined, change: number): Promise<void> {
  const source = id && (await ctx.db.get(id));
  if (source) await ctx.db.patch(source._id, { loanCount: source.loanCount + change });
}
