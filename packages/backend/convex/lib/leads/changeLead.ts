import { readPosted } from "@velto/leads/automation-record";
import { externalIdKey, type Lead, type LeadValues, readLead } from "@velto/leads/read-lead";
import { sameValue } from "@velto/utils/same-value";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { recordChanges } from "../loan/activity";
import { FIRST_SCENARIO, UNKNOWN_HOME } from "../loan/createLoan";
import { fieldChanges } from "../loan/fieldChanges";
import { peopleOf, primaryBorrowerOf, unprovenWays } from "../loan/loanPeople";
import { located } from "../loan/place";
import { changeProperty } from "../loan/propertyChanges";
import { tellTerm } from "../loan/scenarioChanges";
import { holdRun, runningRunsOf } from "../loan/sequenceRuns";
import { findId } from "../rows";
import { loanWithKey } from "./leadKeys";
import { factsOfLoan } from "../sequences/loanFacts";
import { leaveToOfficer, payloadOf, reasonToHold, scenarioOf, tellOfReturn } from "./takeLead";

type Changes = Parameters<typeof recordChanges>[1]["changes"];

/** What a new loan's records would hold of a lead, with all that follows from it. */
function recordsOf(lead: Lead) {
  const { firstName, lastName, email, mobilePhone, birthDate } = lead.person;
  const { streetAddress, city, state, zip } = located(lead.property ?? UNKNOWN_HOME);
  const terms = { ...FIRST_SCENARIO, ...scenarioOf(lead) };
  const { purpose, baseLoanAmountCents, purchasePriceAmountCents, maturityTermMonths, amortizationTermMonths } = terms;
  const amounts = { baseLoanAmountCents, purchasePriceAmountCents };
  return {
    person: { firstName, lastName, email, mobilePhone, birthDate },
    property: { streetAddress, city, state, zip, estimatedValue: lead.property?.estimatedValue },
    scenario: { purpose, ...amounts, maturityTermMonths, amortizationTermMonths },
  };
}

/** What the source says anew, of all that nobody has changed here. A number that was taken out doesn't come back. */
function news<Facts extends object>(row: Partial<Facts>, before: Partial<Facts>, after: Facts): Partial<Facts> {
  const told = Object.entries(after).filter(([name, value]) => {
    const field = name as keyof Facts;
    const isOurs = Boolean(row[field]) && !sameValue(row[field], before[field]);
    return value && !sameValue(value, before[field]) && !isOurs && !sameValue(value, row[field]);
  });
  return Object.fromEntries(told) as Partial<Facts>;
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

/**
 * A source tells more of a lead that it has sent, or corrects it. Gives the reason when it can't be done. From the application
 * on, home and terms are the officer's, who hears of it.
 */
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
  if (loan.stage === "postClosing") return "the loan of this lead has closed";
  const known = await toldBefore(ctx, loan);
  const [before, after] = [readLead(known), readLead({ ...known, ...values })];
  if ("fault" in after) return after.fault;
  const told = recordsOf(after.lead);
  const old: Partial<typeof told> = "lead" in before ? recordsOf(before.lead) : {};

  // The first borrower may have been added later, and be another person than the lead.
  const person = (await peopleOf(ctx, loan._id)).find(({ position }) => position === 0);
  const property = loan.subjectPropertyId && (await ctx.db.get(loan.subjectPropertyId));
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  const reasonBefore = await reasonNow(ctx, loan);
  const changes: Changes = [];
  const others: Changes = [];
  const isLead = loan.stage === "lead";
  if (person) {
    const change = news(person, old.person ?? {}, told.person);
    await ctx.db.patch(person._id, { ...change, updatedAt: Date.now() });
    await doubtWays(ctx, person, change);
    changes.push(...fieldChanges(person, change, change, []));
  }
  if (property) {
    const change = news(property, old.property ?? {}, told.property);
    if (isLead) await changeProperty(ctx, loan, property, change);
    (isLead ? changes : others).push(...fieldChanges(property, change, change, ["estimatedValue"]));
  }
  if (scenario) {
    const change = news(scenario, old.scenario ?? {}, told.scenario);
    if (isLead) await ctx.db.patch(scenario._id, { ...change, updatedAt: Date.now() });
    for (const field of Object.keys(change)) {
      const { name = field, value } = tellTerm(field, { ...scenario, ...change });
      (isLead ? changes : others).push({ path: [name], before: tellTerm(field, scenario).value, after: value });
    }
  }
  const reason = await reasonNow(ctx, loan);
  if (reason && reason !== reasonBefore) await holdSequences(ctx, loan, reason);
  await recordChanges(ctx, {
    loan,
    actor: { kind: "system", label: source.name },
    actionText: "sent changes of this lead",
    record: "lead",
    changes,
  });
  if (others.length > 0) {
    await recordChanges(ctx, {
      loan,
      actor: { kind: "system", label: source.name },
      actionText: "sent other terms, which weren't taken over",
      record: "late lead",
      changes: others,
    });
    await tellOfReturn(ctx, loan, { lead: after.lead, actor: { kind: "system", label: source.name } });
  }
  return loan;
}

/** A corrected number or address proves as little as the first one. */
async function doubtWays(
  ctx: MutationCtx,
  person: Doc<"loanPeople">,
  change: Pick<Partial<Doc<"loanPeople">>, "email" | "mobilePhone">,
): Promise<void> {
  const told = unprovenWays(change);
  const others = (person.unproven ?? []).filter(({ way }) => !told.some((one) => one.way === way));
  await ctx.db.patch(person._id, { unproven: [...others, ...told] });
}

async function reasonNow(ctx: QueryCtx, { _id }: Doc<"newLoans">): Promise<string | undefined> {
  const loan = (await ctx.db.get(_id))!;
  const borrower = await primaryBorrowerOf(ctx, _id);
  return reasonToHold(borrower?.mobilePhone, await factsOfLoan(ctx, loan));
}

/** The corrected text may hold something that a sequence should not repeat. */
async function holdSequences(ctx: MutationCtx, loan: Doc<"newLoans">, reason: string): Promise<void> {
  const running = await runningRunsOf(ctx, loan._id);
  for (const run of running) await holdRun(ctx, run, true);
  if (running.length > 0) await leaveToOfficer(ctx, loan, reason);
}
