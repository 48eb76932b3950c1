import { readPosted } from "@velto/leads/automation-record";
import { externalIdKey, type Lead, type LeadValues, readLead } from "@velto/leads/read-lead";
import { sameValue } from "@velto/utils/same-value";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { recordChanges } from "../loan/activity";
import { FIRST_SCENARIO } from "../loan/createLoan";
import { peopleOf, unprovenWays } from "../loan/loanPeople";
import { runningRunsOf } from "../loan/sequenceRuns";
import { findId, without } from "../rows";
import { loanWithKey } from "./leadKeys";
import { holdRun } from "../sequences/holdRuns";
import { leaveToOfficer, payloadOf, reasonToHold, scenarioOf } from "./takeLead";

/** Nobody has chosen what a loan begins with. */
const { maturityTermMonths, amortizationTermMonths } = FIRST_SCENARIO;
const USUAL_TERM = { maturityTermMonths, amortizationTermMonths };

/** The records of a loan that a lead fills. */
const recordsOf = ({ person, property, terms }: Lead) => ({
  person: {
    firstName: person.firstName,
    lastName: person.lastName,
    email: person.email,
    mobilePhone: person.mobilePhone,
    birthDate: person.birthDate,
  },
  property: {
    streetAddress: property?.streetAddress,
    city: property?.city,
    state: property?.state,
    zip: property?.zip,
    estimatedValue: property?.estimatedValue,
  },
  scenario: { ...USUAL_TERM, ...without(scenarioOf({ property, terms }), "program", "proposedPropertyUsageType") },
});

/** What the source says anew, of all that nobody has changed here since it came. */
function news<Row extends object>(row: Row, before: object, after: object): Partial<Row> {
  const told = Object.entries(after).filter(([field, value]) => {
    const stored = row[field as keyof Row];
    const isOurs = Boolean(stored) && !sameValue(stored, before[field as keyof typeof before]);
    return value && !isOurs && !sameValue(stored, value);
  });
  return Object.fromEntries(told) as Partial<Row>;
}

const MOST_TOLD = 100;

/** All that a lead's source has said of it, the last word on each fact. */
async function toldBefore(ctx: QueryCtx, loan: Doc<"newLoans">): Promise<LeadValues> {
  const kept = await ctx.db
    .query("rawLeadPayloads")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .order("desc")
    .take(MOST_TOLD);
  const posted = kept.toReversed().map((row) => readPosted(JSON.parse(payloadOf(row)) as Record<string, unknown>));
  return Object.assign({}, ...posted.map((one) => ("values" in one ? one.values : {}))) as LeadValues;
}

/** A source tells more of a lead that it has sent, or corrects it. Gives the reason when it can't be done. */
export async function changeLead(
  ctx: MutationCtx,
  source: Doc<"leadProviders">,
  { id, values }: { id: string; values: LeadValues },
): Promise<Doc<"newLoans"> | string> {
  // Whoever knows the address could change everybody's loans.
  if (!source.requireApiKey) return "changes are taken with the source's key alone";
  const loanId = findId(ctx, "newLoans", id);
  const loan = loanId
    ? await ctx.db.get(loanId)
    : await loanWithKey(ctx, source.orgId, externalIdKey(source._id, id), () => true);
  if (loan?.acquisition?.leadSourceId !== source._id) return "no lead of this source has this id";
  const known = await toldBefore(ctx, loan);
  const [before, after] = [readLead(known), readLead({ ...known, ...values })];
  if ("fault" in after) return after.fault;
  const [old, told] = ["lead" in before ? recordsOf(before.lead) : undefined, recordsOf(after.lead)];

  const person = (await peopleOf(ctx, loan._id)).find(({ borrower }) => borrower?.isPrimary);
  const property = loan.subjectPropertyId && (await ctx.db.get(loan.subjectPropertyId));
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  const changes = [];
  for (const [kind, row] of Object.entries({ person, property, scenario })) {
    if (!row) continue;
    const name = kind as keyof typeof told;
    const change = news(row, old?.[name] ?? {}, told[name]);
    if (Object.keys(change).length === 0) continue;
    await ctx.db.patch(row._id, { ...change, updatedAt: Date.now() });
    if (person && kind === "person") await doubtWays(ctx, loan, person, change as Partial<typeof person>);
    for (const [field, value] of Object.entries(change))
      changes.push({ path: [field.replace(/Cents$/, "")], before: row[field as keyof typeof row], after: value });
  }
  await recordChanges(ctx, {
    loan,
    actor: { kind: "system", label: source.name },
    actionText: "sent changes of this lead",
    record: "lead",
    changes,
  });
  return loan;
}

/** A corrected number or address proves as little as the first one. */
async function doubtWays(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  person: Doc<"loanPeople">,
  change: Pick<Partial<Doc<"loanPeople">>, "email" | "mobilePhone">,
): Promise<void> {
  const told = unprovenWays(change);
  const others = (person.unproven ?? []).filter(({ way }) => !told.some((one) => one.way === way));
  await ctx.db.patch(person._id, { unproven: [...others, ...told] });
  const reason = reasonToHold(change);
  const running = reason ? await runningRunsOf(ctx, loan._id) : [];
  for (const run of running) await holdRun(ctx, run, true);
  if (reason && running.length > 0) await leaveToOfficer(ctx, loan, reason);
}
