/*
 * Fills an organization with 10,000 loans in batches that each fit one transaction.
 * `arrangeLargeTeams` spreads the further loan officers over two teams and moves the teams' number
 * counters past the block these loans use. `addLargeBatch` then turns each position into a loan
 * with its borrower, and every tenth one also gets income, assets and debts. Everything about a
 * loan is computed from its position and `now`, with no random numbers, so the batches share no
 * state besides the database and a batch that was already added is recognized by its first loan.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { recordActivity } from "../lib/loan/activity";
import { type CreatedLoan, createLoan } from "../lib/loan/createLoan";
import { createEmployment } from "../lib/loan/employments";
import { skipLoanNumbers } from "../lib/loan/loanNumbers";
import { leadSourceBySlug } from "../lib/organization/leadSources";
import { teamByIdentifier } from "../lib/organization/teams";
import type { NewPerson } from "../lib/loan/loanPeople";
import { addressPart, DAY, demoHousingCosts, demoProperty, demoScenario } from "./facts";
import { loanWithNumber } from "./loans";
import { DEMO_LOANS, type DemoLoan } from "./loanTable";
import { inventedName } from "./names";
import { DEMO_SOURCES, type Member, membersByName } from "./people";

/**
 * With batches of 150 this takes 67 calls; the last starts at 9900 and adds 100. The number has to
 * divide evenly by the number of teams, as each team gets an equal block of loan numbers.
 */
export const LARGE_LOANS = 10_000;
/** A hosted deployment can read and write this many loans in one transaction, with some room. */
export const LARGE_BATCH = 150;

/**
 * Positions take turns between the teams, so both use the same numbers: 0 is LAK 1001, 1 is RIV
 * 1001, 2 is LAK 1002, and 9999 is RIV 6000.
 */
const FIRST_NUMBER = 1001;
const TEAMS = ["LAK", "RIV"] as const;
const THREE_YEARS = 3 * 365;
/**
 * The 90 area codes times 100 endings give exactly this many different numbers. Raising it needs
 * more codes, or the lookup in `borrower` runs past the end of the list.
 */
const CONTACTS_WITH_PHONE = 9000;

/** The demo organization itself uses none of these: a shared number would join two people into one contact. */
const AREA_CODES = `201 202 203 205 207 209 212 213 217 218 219 224 225 228 229 231 234 239 240 248 251 252 254 256 260
262 267 269 270 276 281 301 302 304 307 308 309 310 313 314 315 316 318 319 320 321 325 334 336 337 339 347 351 352 360
361 385 386 401 405 406 408 409 413 414 415 417 423 424 425 432 434 435 440 443 469 478 479 480 484 501 504 505 507 508
510 515 516 517 518`.split(/\s+/);

/** The members that carry the many loans, besides the admin. */
const SMALL_TEAM = new Set(["nora", "caleb", "priya", "marisol", "owen"]);
/**
 * The order is that of the member map. Officers are picked by their place in this list, so the
 * order decides who gets which loan.
 */
const furtherOfficers = (members: Map<string, Member>) =>
  [...members].filter(([name, member]) => member.role === "loan_officer" && !SMALL_TEAM.has(name)).map(([, m]) => m);

export async function arrangeLargeTeams(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  // Missing teams stay in the array as empty places, because the position in it stands for the
  // position in TEAMS.
  const teams = await Promise.all(TEAMS.map((identifier) => teamByIdentifier(ctx, orgId, identifier)));
  for (const [index, officer] of furtherOfficers(await membersByName(ctx, orgId)).entries()) {
    const team = teams[index % teams.length];
    // An officer who already belongs to a team stays there, which also lets this run again without
    // adding anyone twice.
    const joined = await ctx.db
      .query("teamMembers")
      .withIndex("by_membershipId", (q) => q.eq("membershipId", officer._id))
      .first();
    if (team && !joined) await ctx.db.insert("teamMembers", { orgId, teamId: team._id, membershipId: officer._id });
  }
  // 1001 + 10,000 / 2 = 6001, the first number that the large loans leave free in each team.
  const next = FIRST_NUMBER + LARGE_LOANS / TEAMS.length;
  for (const team of teams) if (team) await skipLoanNumbers(ctx, team._id, next);
}

/** Adds a batch of loans from a position on, unless they are there already. */
export async function addLargeBatch(ctx: MutationCtx, orgId: Id<"organizations">, from: number, now: number) {
  const teams = await Promise.all(TEAMS.map((identifier) => teamByIdentifier(ctx, orgId, identifier)));
  const sources = await Promise.all(DEMO_SOURCES.map(({ fields }) => leadSourceBySlug(ctx, orgId, fields.slug)));
  const members = await membersByName(ctx, orgId);
  const [admin, others] = [members.get("nora"), furtherOfficers(members)];
  const numberOf = (index: number) => String(FIRST_NUMBER + Math.floor(index / TEAMS.length));
  // Only the first team is asked, so `from` has to be even, as multiples of 150 are. Position 150
  // is LAK 1076; 151 would have the same number in RIV, and asking LAK for it would find the loan
  // of position 150.
  const [firstTeam] = teams;
  // A batch is one transaction: if its first loan is there, all of them are.
  if (!firstTeam || (await loanWithNumber(ctx, firstTeam._id, numberOf(from)))) return;
  for (let index = from; index < Math.min(from + LARGE_BATCH, LARGE_LOANS); index++) {
    // Three of every ten loans go to the admin, and all of them if there are no further officers.
    const officer = index % 10 < 3 || others.length === 0 ? admin : others[index % others.length];
    const team = teams[index % teams.length];
    if (!officer || !team) return;
    await addLoan(ctx, {
      index,
      now,
      officer,
      team,
      loanNumber: numberOf(index),
      source: sources[index % sources.length],
    });
  }
}

interface LargeLoan {
  index: number;
  now: number;
  officer: Member;
  team: Doc<"teams">;
  loanNumber: string;
  /**
   * Without a source the loan gets no acquisition, and its creation is credited to "Import".
   */
  source: Doc<"leadProviders"> | null | undefined;
}

/**
 * Mixes two rows of the small table. One gives stage, state, milestone and submission, the other
 * the terms, and multiples of the position spread the remaining values without any randomness.
 */
async function addLoan(ctx: MutationCtx, { index, now, officer, team, loanNumber, source }: LargeLoan) {
  // Stages, places and programs are as frequent as in the small table, but combined differently.
  const pattern = DEMO_LOANS[(index * 7) % DEMO_LOANS.length]!;
  // The added quotient moves the terms on by one row after each pass through the table. Without
  // it, the same stage would meet the same terms again in every pass.
  const terms = DEMO_LOANS[(index * 13 + Math.floor(index / DEMO_LOANS.length)) % DEMO_LOANS.length]!;
  // Runs from 0.8 to 1.29; position 1 gives 0.8 + 29 / 100 = 1.09. Value and loan amount grow by
  // the same factor, so their ratio stays close to that of the row.
  const growth = 0.8 + ((index * 29) % 50) / 100;
  const loan: DemoLoan = {
    ...terms,
    stage: pattern.stage,
    value: Math.round((terms.value * growth) / 1000) * 1000,
    loan: Math.round((terms.loan * growth) / 500) * 500,
  };
  // Up to three years back, with a fraction so that times of day differ. Position 1: 7919 % 1095 =
  // 254, plus 0.31, makes 254.31 days ago.
  const receivedAt = Math.round(now - (((index * 7919) % THREE_YEARS) + ((index * 31) % 100) / 100) * DAY);
  const isNew = pattern.stage === "lead" && pattern.milestone === "new";
  // Up to 59 days after the lead came in, but never in the future.
  const contactedAt = Math.min(now, receivedAt + ((index * 17) % 60) * DAY);
  const created = await createLoan(ctx, {
    team,
    loanNumber,
    officerId: officer._id,
    people: [borrower(index)],
    property: demoProperty(loan, index % 900),
    scenario: demoScenario(loan, index),
    standing: {
      stage: pattern.stage,
      state: pattern.state ?? "active",
      salesMilestone: pattern.milestone ?? "committed",
      submissionStatus: pattern.submission,
      acquisition: source ? { leadSourceId: source._id, receivedAt } : undefined,
      housingCosts: pattern.stage === "lead" ? undefined : demoHousingCosts(loan),
      receivedAt,
      lastContactedAt: isNew ? undefined : contactedAt,
      closedAt: pattern.stage === "postClosing" ? Math.min(now, receivedAt + 45 * DAY) : undefined,
      updatedAt: isNew ? receivedAt : contactedAt,
    },
    actor: { kind: "system", label: source?.name ?? "Import" },
    tellNobody: true,
  });
  const actor = { kind: "member" as const, membershipId: officer._id };
  // Both entries carry the time of contact, not that of the seeding.
  for (const actionText of ["called the borrower", "sent a message"]) {
    await recordActivity(ctx, {
      loan: created,
      actor,
      actionText,
      event: { kind: "contacted" },
      happenedAt: contactedAt,
    });
  }
  // One loan in ten, thus 15 in a full batch, as each of these writes several more rows.
  if (index % 10 === 0) await addFinances(ctx, created, loan, receivedAt);
}

/**
 * Position 0 gets +12015550100 and 8999 gets +15185550199. Later positions have no phone, so no
 * number is used twice.
 */
function borrower(index: number): NewPerson {
  const { firstName, lastName } = inventedName(index);
  const areaCode = AREA_CODES[Math.floor(index / 100)];
  return {
    firstName,
    lastName,
    email: `${addressPart(firstName)}.${addressPart(lastName)}@example.com`,
    mobilePhone: index < CONTACTS_WITH_PHONE ? `+1${areaCode}55501${String(index % 100).padStart(2, "0")}` : undefined,
    borrower: { borrowerPairId: "1", isPrimary: true },
  };
}

async function addFinances(
  ctx: MutationCtx,
  { _id: loanId, orgId, personIds }: CreatedLoan,
  loan: DemoLoan,
  at: number,
) {
  const [personId] = personIds;
  if (!personId) return;
  const own = { orgId, loanId };
  const job = {
    employerName: "Copperline Logistics",
    startDate: new Date(at - 1500 * DAY).toISOString().slice(0, 10),
    employmentStatusType: "Current" as const,
  };
  // Comes before the income row, which refers to the employment by its id.
  const employmentId = await createEmployment(ctx, { _id: loanId, orgId }, personId, job, { Base: loan.income });
  await ctx.db.insert("loanIncomes", {
    ...own,
    personId,
    incomeType: { value: "Base" },
    monthlyAmountCents: loan.income * 100,
    source: { kind: "employment", employmentId },
    updatedAt: at,
  });
  const shared = { ...own, borrowerIds: [personId], entityIds: [] };
  for (const [type, factor] of [
    ["CheckingAccount", 1.4],
    ["SavingsAccount", 6],
  ] as const) {
    // Income is per month in whole dollars, so 8,000 gives 11,200 in checking and 48,000 in
    // savings.
    const amount = Math.round(loan.income * factor);
    await ctx.db.insert("loanAssets", { ...shared, holderName: "Harborlight Bank", type, amount, isVerified: true });
  }
  for (const [holderName, type, monthlyPayment] of [
    ["Northfield Auto Finance", "Installment", 385],
    ["Bluestem Card", "Revolving", 60],
    ["Fernhill Student Loans", "Installment", 240],
  ] as const) {
    // The balance is thirty payments: 385 a month makes 11,550.
    await ctx.db.insert("loanLiabilities", {
      ...shared,
      holderName,
      type,
      monthlyPayment,
      balance: monthlyPayment * 30,
    });
  }
}
