/*
 * Turns the rows of the demo table into stored loans, with their people, scenario, source and a
 * believable past. `addDemoLoans` goes through the table in order, skips what exists, and finally
 * moves each team's number counter past the table. A loan is created first; the stored lead, the
 * history and the extra scenarios follow, since they refer to its ids. The lookups by number and
 * by key, and the note of a talk, serve other demo modules as well.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { recordActivity } from "../lib/loan/activity";
import { type CreatedLoan, createLoan, FIRST_SCENARIO, type NewProperty } from "../lib/loan/createLoan";
import { parseLoanKey, storedLoanNumber } from "@velto/loan/loan-key";
import { leadSourceBySlug } from "../lib/organization/leadSources";
import { teamByIdentifier } from "../lib/organization/teams";
import { skipLoanNumbers } from "../lib/loan/loanNumbers";
import { insertPerson, type NewPerson } from "../lib/loan/loanPeople";
import { sealedTaxNumber } from "../lib/loan/taxNumber";
import { LOAN_STAGE_LABELS, LOAN_STAGES } from "@velto/loan/loan-lifecycle";
import { LOCALE } from "@velto/utils/locale";
import { DAY, demoBorrowers, demoHousingCosts, demoProperty, demoScenario, demoTaxNumber, demoTimes } from "./facts";
import { DEMO_LOANS, type DemoLoan } from "./loanTable";
import { DEMO_SOURCES, type Member, membersByName, officerOf } from "./people";

/**
 * Gives null if there is no such loan. `unique` throws if there are two, so a number may occur
 * only once within a team.
 */
export async function loanWithNumber(ctx: QueryCtx, teamId: Id<"teams">, loanNumber: string) {
  return ctx.db
    .query("newLoans")
    .withIndex("by_teamId_loanNumber", (q) => q.eq("teamId", teamId).eq("loanNumber", loanNumber))
    .unique();
}

/** Keeps the loan's time of last contact, which lists show, in step with the talk. */
export async function noteTalk(ctx: MutationCtx, loanId: Id<"newLoans">, at: number): Promise<void> {
  const loan = await ctx.db.get(loanId);
  // The time only moves forward: a talk older than the last known contact changes nothing, so
  // talks may be noted in any order.
  if (loan && at > (loan.lastContactedAt ?? 0)) await ctx.db.patch(loanId, { lastContactedAt: at, updatedAt: at });
}

/**
 * A key such as "LAK-030" names the team and the number within it. A key that can't be parsed and
 * an unknown team both give null.
 */
export async function loanWithKey(ctx: QueryCtx, orgId: Id<"organizations">, loanKey: string) {
  const route = parseLoanKey(loanKey);
  const team = route && (await teamByIdentifier(ctx, orgId, route.teamIdentifier));
  return team ? loanWithNumber(ctx, team._id, storedLoanNumber(route.loanNumber)) : null;
}

/** Adds those loans of the table that aren't there yet. */
export async function addDemoLoans(ctx: MutationCtx, orgId: Id<"organizations">, now: number): Promise<void> {
  const members = await membersByName(ctx, orgId);
  // Lines count from 1 and feed the invented facts, such as addresses, times and tax numbers. A
  // row put in the middle of the table therefore shifts the facts of those after it.
  for (const [index, loan] of DEMO_LOANS.entries()) await addDemoLoan(ctx, { orgId, members, now }, loan, index + 1);
  await leaveRoomForNumbers(ctx, orgId);
}

/**
 * What stays the same for all rows, loaded once before the loop.
 */
interface Setting {
  orgId: Id<"organizations">;
  members: Map<string, Member>;
  now: number;
}

async function addDemoLoan(ctx: MutationCtx, { orgId, members, now }: Setting, loan: DemoLoan, line: number) {
  const route = parseLoanKey(loan.key);
  const team = route && (await teamByIdentifier(ctx, orgId, route.teamIdentifier));
  if (!team) return;
  const loanNumber = storedLoanNumber(route.loanNumber);
  // Makes repeated runs harmless: an existing loan is left as it is, including changes made to it
  // since.
  if (await loanWithNumber(ctx, team._id, loanNumber)) return;
  const slug = DEMO_SOURCES.find((source) => source.code === loan.source)?.fields.slug ?? "";
  const source = await leadSourceBySlug(ctx, orgId, slug);
  const officer = officerOf(members, loan.officer);
  const times = demoTimes(loan, line, now);
  const property = demoProperty(loan, line);
  // Leads have no application date, housing costs or tax numbers yet; all later stages have them.
  const isApplication = loan.stage !== "lead";
  const applicationDate = isApplication ? new Date(times.receivedAt).toISOString().slice(0, 10) : undefined;
  // Each person gets a tax number of their own from line and position, sealed together with the
  // organization's id before it is stored.
  const people = demoBorrowers(loan, line).map((person, index) => ({
    ...person,
    taxpayerIdentifier: isApplication ? sealedTaxNumber(demoTaxNumber(line, index), orgId) : undefined,
  }));
  const created = await createLoan(ctx, {
    team,
    loanNumber,
    officerId: officer?._id,
    people,
    // This loan has no county, to show what is missing then.
    property: loan.key === "LAK-028" ? { ...property, zip: "", county: undefined } : property,
    scenario: specialTerms(loan, demoScenario(loan, line)),
    standing: {
      stage: loan.stage,
      state: loan.state ?? "active",
      salesMilestone: loan.milestone,
      submissionStatus: loan.submission,
      acquisition: source ? { leadSourceId: source._id, receivedAt: times.receivedAt } : undefined,
      housingCosts: isApplication ? demoHousingCosts(loan) : undefined,
      anticipatedClosingDate: loan.stage === "closing" ? workday(now + (3 + (line % 7)) * DAY) : undefined,
      applicationDate,
      notedApplicationDate: applicationDate,
      ...times,
    },
    actor: { kind: "system", label: source?.name ?? "Import" },
    tellNobody: true,
  });
  if (source && loan.source === "HJ") await keepLead(ctx, created, source, { loan, person: people[0]!, property });
  // The history names the officer as the one who acted, so a loan without an officer gets none.
  if (officer) await tellHistory(ctx, created, loan, officer, times);
  if (loan.key === "LAK-030") await enlarge(ctx, created, loan, line, times.updatedAt);
}

function workday(at: number): string {
  const day = new Date(at);
  while (day.getUTCDay() % 6 === 0) day.setUTCDate(day.getUTCDate() + 1);
  return day.toISOString().slice(0, 10);
}

/**
 * One loan shows a credit score entered by hand with a reason. The scenario is copied down to the
 * score, and the other loans get theirs back unchanged.
 */
function specialTerms(loan: DemoLoan, scenario: ReturnType<typeof demoScenario>): ReturnType<typeof demoScenario> {
  if (loan.key !== "LAK-018") return scenario;
  const creditScore = { kind: "manual" as const, value: loan.score, reason: "Rescore after a corrected account" };
  return { ...scenario, qualification: { ...scenario.qualification, creditScore } };
}

/**
 * The table's one-letter purposes in the words that the lead's payload uses.
 */
const LEAD_PURPOSES = { P: "purchase", R: "refi", C: "refiCashOut" } as const;

/** Stores the lead as its source would have sent it. */
async function keepLead(
  ctx: MutationCtx,
  { _id: loanId, orgId }: CreatedLoan,
  source: Doc<"leadProviders">,
  { loan, person, property }: { loan: DemoLoan; person: NewPerson; property: NewProperty },
): Promise<void> {
  const { firstName, lastName, email, mobilePhone: phone } = person;
  const { streetAddress, city, state, zip, estimatedValue } = property;
  // The external id joins slug and key: "home-journey" and LAK-001 would give
  // "home-journey-lak-001".
  const payload = {
    primaryBorrower: { firstName, lastName, email, phone },
    subjectProperty: { streetAddress, city, state, zip, estimatedValue },
    app: { leadProviderExternalId: `${source.slug}-${loan.key.toLowerCase()}` },
    loanSetup: { loanAmount: loan.loan, refiOrPurchase: LEAD_PURPOSES[loan.purpose] },
  };
  await ctx.db.insert("rawLeadPayloads", {
    orgId,
    leadProviderId: source._id,
    loanId,
    payload: JSON.stringify(payload),
    outcome: "accepted",
  });
}

/** The stages that the loan passed on its way to the present one, evenly spread, and a few edits. */
async function tellHistory(
  ctx: MutationCtx,
  created: CreatedLoan,
  loan: DemoLoan,
  officer: Doc<"organizationMemberships">,
  { receivedAt, updatedAt, stageSince }: { receivedAt: number; updatedAt: number; stageSince: number },
): Promise<void> {
  // Includes the present stage, so a loan in the first stage has one entry here and no change to
  // tell.
  const passed = LOAN_STAGES.slice(0, LOAN_STAGES.indexOf(loan.stage) + 1);
  const actor = { kind: "member" as const, membershipId: officer._id };
  const tell = (at: number, actionText: string, path: string, before: string | undefined, after: string) =>
    recordActivity(ctx, {
      loan: created,
      actor,
      actionText,
      event: { kind: "fieldsChanged", changes: [{ path: [path], before, after }] },
      happenedAt: Math.round(at),
    });
  for (const [index, stage] of passed.entries()) {
    const before = passed[index - 1];
    // With four stages and 30 days between receipt and the present stage, the changes fall on days
    // 10, 20 and 30. For a single stage this divides zero by zero, but the result isn't used,
    // because the first stage has none before it.
    const at = receivedAt + ((stageSince - receivedAt) * index) / (passed.length - 1);
    if (before) await tell(at, "changed the stage", "stage", LOAN_STAGE_LABELS[before], LOAN_STAGE_LABELS[stage]);
  }
  // Places the three edits in the later part of the loan's life, all before its last update. After
  // four stages they come at 4/7, 5/7 and 6/7 of the time, so on days 40, 50 and 60 of 70.
  const edited = (place: number) =>
    receivedAt + ((updatedAt - receivedAt) * (passed.length + place)) / (passed.length + 3);
  await tell(edited(0), "changed the property", "estimatedValue", undefined, dollars(loan.value));
  // The old values are made up from the present ones, so the last edit of each field ends at what
  // the loan shows now.
  await tell(edited(1), "changed the terms", "baseLoanAmount", dollars(loan.loan - 5000), dollars(loan.loan));
  await tell(edited(2), "changed the terms", "noteRatePercent", `${loan.rate + 0.125}%`, `${loan.rate}%`);
}

const dollars = (amount: number) => `$${amount.toLocaleString(LOCALE)}`;

/** The loan that shows everything at once: more people and three scenarios. */
async function enlarge(ctx: MutationCtx, created: CreatedLoan, loan: DemoLoan, line: number, updatedAt: number) {
  const others = [
    { firstName: "Renata", lastName: "Holloway", email: "renata.holloway@example.org", mobilePhone: "+15035550181" },
    {
      firstName: "Gus",
      lastName: "Ferreira-Knox",
      email: "gus.ferreira-knox@example.org",
      mobilePhone: "+15035550182",
    },
  ];
  for (const [index, person] of others.entries()) {
    // Positions continue after the borrowers that the loan was created with: with two of them,
    // these get 2 and 3.
    await insertPerson(ctx, created, person, created.personIds.length + index);
  }
  // The rows below are inserted directly, without `createLoan`, so the defaults of a first
  // scenario fill whatever the demo terms leave out.
  const terms = { ...FIRST_SCENARIO, ...demoScenario(loan, line) };
  // Dates the added scenarios a day before the loan's last update.
  const rest = { orgId: created.orgId, loanId: created._id, updatedAt: updatedAt - DAY };
  const rate = { ...terms.rate, kind: "fixed" as const };
  await ctx.db.patch(created.scenarioId, { name: "20 Years" });
  await ctx.db.insert("loanScenarios", {
    ...terms,
    ...rest,
    name: "30 Years",
    rate: { ...rate, noteRatePercent: 6.625 },
    maturityTermMonths: 360,
    amortizationTermMonths: 360,
  });
  // The amount is in cents, so this loan is $40,000 lower than the others.
  await ctx.db.insert("loanScenarios", {
    ...terms,
    ...rest,
    name: "15 Years, Lower Loan",
    rate: { ...rate, noteRatePercent: 5.875 },
    baseLoanAmountCents: (terms.baseLoanAmountCents ?? 0) - 4_000_000,
    maturityTermMonths: 180,
    amortizationTermMonths: 180,
  });
  // Stands last so that the loan ends with the intended time, whatever the steps before have set.
  await ctx.db.patch(created._id, { updatedAt });
}

/** New loans continue after the highest number of the table. */
async function leaveRoomForNumbers(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  const highest = new Map<string, number>();
  for (const { key } of DEMO_LOANS) {
    const route = parseLoanKey(key);
    // Compares as numbers, so "030" counts as 30. If that is a team's highest, its new loans start
    // at 31.
    if (route)
      highest.set(route.teamIdentifier, Math.max(highest.get(route.teamIdentifier) ?? 0, Number(route.loanNumber)));
  }
  for (const [identifier, number] of highest) {
    const team = await teamByIdentifier(ctx, orgId, identifier);
    if (team) await skipLoanNumbers(ctx, team._id, number + 1);
  }
}
