/*
 * Gives the borrowers of the demo loans their jobs, pensions, homes and declarations. Each loan's
 * monthly income is split among its borrowers and their jobs, and each job then gets calculator
 * entries worked out backwards, so that they lead to that income again. Choices that vary between
 * loans follow from the loan's place in the table, not from chance, so the same table gives the
 * same picture. Employment has to be created before its calculation can be filled in, and incomes
 * are renewed after that.
 */
import { emptyTaxYear } from "@velto/income/qualifying/income-years";
import { calendarDateAt } from "@velto/utils/calendar-date";
import { roundToCent } from "@velto/utils/money";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { createEmployment } from "../lib/loan/employments";
import { renewIncomes } from "../lib/loan/incomeCalculations";
import { peopleOf } from "../lib/loan/loanPeople";
import { DEMO_LOANS, type DemoLoan, type Job } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

type Calculation = Doc<"loanIncomeCalculations">;
type Draft = Calculation["draft"];

const EMPLOYERS = [
  ["Larkfield Dental", "Dental Hygienist"],
  ["Copperline Logistics", "Dispatcher"],
  ["Bluestem Schools", "Teacher"],
  ["Harrow & Finch Design", "Designer"],
  ["Millrace Foods", "Shift Lead"],
  ["Northgate Clinic", "Nurse"],
  ["Tidewell Energy", "Technician"],
  ["Pinecrest Garden Supply", "Store Manager"],
] as const;

/**
 * Goes up to the next whole cent: 1234.561 becomes 1234.57.
 */
const roundedUp = (amount: number) => Math.ceil(amount * 100) / 100;

/** Months of the year up to a date, counting the begun month in part. */
function monthsOf(date: string): number {
  const [year = 0, month = 0, day = 0] = date.split("-").map(Number);
  // Day 0 of the following month is the last day of this one, which gives the month's length.
  // March 15 is 2 full months and 15 of 31 days, about 2.48.
  return month - 1 + day / new Date(Date.UTC(year, month, 0)).getUTCDate();
}

interface Work {
  /** Dollars a month. */
  income: number;
  /**
   * The two codes left out never get this far: "2" is split into two jobs first, and "R" is a
   * pension without any employment.
   */
  job: Exclude<Job, "2" | "R">;
  startDate: string;
  today: string;
}

/**
 * The part of the pay that is commission for job "V". A monthly income of 5000 is 3000 commission
 * and 2000 base.
 */
const VARIABLE_SHARE = 0.6;

/** Entries of the calculator that lead to the monthly income. */
function draftOf({ income, job, startDate, today }: Work): Draft {
  const thisYear = Number(today.slice(0, 4));
  // The two full years before the current one, the latest first.
  const years = [thisYear - 1, thisYear - 2];
  // Profit is lowered by the same 2400 that is entered as depreciation, so adding that back gives
  // the full income. For 5000 a month, 57,600 and 2400 make 60,000 a year. Both years are equal,
  // so there is no decline between them.
  if (job === "B")
    return {
      kind: "self_employment",
      taxForm: "schedule_c",
      businessStartDate: startDate,
      ownershipStartDate: startDate,
      taxYears: years.map((year) => ({
        ...emptyTaxYear(year),
        months: 12,
        ownershipPercent: 100,
        netProfitOrOrdinaryIncome: income * 12 - 2400,
        depreciation: 2400,
      })),
    };
  // Rounded to whole dollars, with the base as the remainder, so the two add up to the income
  // exactly. addJob works out the same split for the employment's own amounts, and the two have to
  // agree.
  const commission = job === "V" ? Math.round(income * VARIABLE_SHARE) : 0;
  const base = income - commission;
  const none = { overtime: 0, bonus: 0, tips: 0 };
  const elapsed = monthsOf(today);
  // An hourly rate is the yearly base over 2080 hours: 1500 a month makes 18,000 a year and 8.65
  // an hour. Prior years with commission need a breakdown by kind of pay, so they rest on a
  // written verification; otherwise the W-2 total is enough.
  return {
    kind: "employment",
    payType: job === "H" ? "hourly" : "salary",
    employerStartDate: startDate,
    ...(job === "H"
      ? { payRate: roundToCent((base * 12) / 2080), ratePeriod: "hourly" }
      : { payRate: base, ratePeriod: "monthly" }),
    payPeriodEndDate: today,
    // Rounded up: half a cent less than last year would count as declining income.
    ytd: { ...none, commission: roundedUp(commission * elapsed), gross: roundedUp(income * elapsed) },
    priorYears: years.map((year) =>
      commission > 0
        ? {
            year,
            evidenceType: "wvoe",
            gross: income * 12,
            breakdown: { ...none, base: base * 12, commission: commission * 12 },
          }
        : { year, evidenceType: "w2", gross: income * 12 },
    ),
  };
}

interface Owner {
  loan: Doc<"newLoans">;
  personId: Id<"loanPeople">;
}

/**
 * Creates one current job and brings its calculation in line with the wanted income. The employer
 * number may be any whole number from 0 up, as it wraps around the list; a business or the army
 * replaces the listed name.
 */
async function addJob(ctx: MutationCtx, { loan, personId }: Owner, work: Work, employer: number): Promise<void> {
  const { income, job, startDate } = work;
  const [employerName, positionDescription] = EMPLOYERS[employer % EMPLOYERS.length]!;
  const isBusiness = job === "B";
  const commission = job === "V" ? Math.round(income * VARIABLE_SHARE) : 0;
  const employmentId = await createEmployment(
    ctx,
    loan,
    personId,
    {
      employerName: isBusiness ? "Own Business" : job === "M" ? "United States Army" : employerName,
      positionDescription: isBusiness ? "Owner" : job === "M" ? "Sergeant" : positionDescription,
      startDate,
      employmentStatusType: "Current",
      selfEmployedIndicator: isBusiness,
      isMainJob: job !== "H",
      isSpecialRelationship: false,
    },
    isBusiness ? { SelfEmploymentIncome: income } : { Base: income - commission, Commissions: commission },
  );
  // Creating the employment is expected to have made this calculation already; the patch below
  // relies on it.
  const calculation = await ctx.db
    .query("loanIncomeCalculations")
    .withIndex("by_employmentId", (q) => q.eq("employmentId", employmentId))
    .first();
  // Once the pay stubs are there, the calculator replaces the quick check.
  const editorMode = loan.stage === "application" ? "quick_check" : "calculator";
  // The draft has to be saved before the incomes are renewed.
  await ctx.db.patch(calculation!._id, { draft: draftOf(work), editorMode });
  const employment = (await ctx.db.get(employmentId))!;
  await renewIncomes(ctx, loan, employment);
  const rows = await ctx.db
    .query("loanIncomes")
    .withIndex("by_source_employmentId", (q) => q.eq("source.employmentId", employmentId))
    .collect();
  // Income rows for this employment show that the calculation worked, and nothing is left to do.
  if (rows.length > 0) return;
  // This loan's program has no income rules yet.
  await ctx.db.patch(calculation!._id, { editorMode: "quick_check" });
  // Renewed a second time, because the first run left no rows and the mode has changed since.
  await renewIncomes(ctx, loan, employment);
}

async function addPension(ctx: MutationCtx, { loan, personId }: Owner, income: number): Promise<void> {
  // Social security is 40 percent in whole dollars and the pension is the rest, so nothing is lost
  // in rounding: 3001 gives 1200 and 1801. Whole dollars also keep the cents below whole.
  const security = Math.round(income * 0.4);
  const owner = { orgId: loan.orgId, loanId: loan._id, personId, updatedAt: Date.now() };
  for (const [value, amount] of [
    ["Pension", income - security],
    ["SocialSecurity", security],
  ] as const)
    await ctx.db.insert("loanIncomes", {
      ...owner,
      incomeType: { value },
      monthlyAmountCents: amount * 100,
      source: { kind: "other" },
    });
}

/**
 * Uses only the year of the date: 4 years before 2022-03-01 is 2018-03-01, and any day in 2022
 * gives the same.
 */
const yearsBefore = (today: string, years: number) => `${Number(today.slice(0, 4)) - years}-03-01`;

/** The borrowers' jobs, homes and declarations. Leads have none yet: they are still to be asked. */
export async function addDemoIncomes(ctx: MutationCtx, { orgId, now }: Demo): Promise<void> {
  const today = calendarDateAt(now);
  for (const [index, entry] of DEMO_LOANS.entries()) {
    const loan = await loanWithKey(ctx, orgId, entry.key);
    if (!loan || entry.stage === "lead") continue;
    const borrowers = (await peopleOf(ctx, loan._id)).filter(({ borrower }) => borrower);
    const line = index + 1;
    for (const [position, { _id: personId }] of borrowers.entries()) {
      const owner = { loan, personId };
      // Comes before the branch for pensions, so retired borrowers have a home and declarations
      // too.
      await addAnswers(ctx, owner, entry, line);
      // Of two borrowers the first earns 60 percent and the second 40: an income of 9000 becomes
      // 5400 and 3600.
      const share = borrowers.length > 1 ? (position === 0 ? 0.6 : 0.4) : 1;
      const income = Math.round(entry.income * share);
      const startDate = yearsBefore(today, 2 + ((line + position) % 9));
      const work = { startDate, today };
      // The job code in the table is the first borrower's; further borrowers are salaried.
      const job = position === 0 ? entry.job : "S";
      if (job === "R") {
        await addPension(ctx, owner, income);
        continue;
      }
      // On every fourth line the first borrower also has an earlier job, which ran for four years
      // and ended on the day the present one began. An offset of 3 in a list of 8 makes it a
      // different employer.
      if (line % 4 === 0 && position === 0)
        await createEmployment(ctx, loan, personId, {
          employerName: EMPLOYERS[(line + 3) % EMPLOYERS.length]![0],
          startDate: yearsBefore(startDate, 4),
          endDate: startDate,
          employmentStatusType: "Previous",
        });
      // The second job takes 30 percent and the first keeps the rest: 6000 becomes 1800 paid
      // hourly and 4200 in salary.
      const second = job === "2" ? Math.round(income * 0.3) : 0;
      const first = { ...work, income: income - second, job: job === "2" ? "S" : job } as const;
      await addJob(ctx, owner, first, line + position);
      if (second > 0) await addJob(ctx, owner, { ...work, income: second, job: "H" }, line + 5);
    }
  }
}

/**
 * Adds a residence and declarations only where the person has none, so answers already there are
 * kept.
 */
async function addAnswers(
  ctx: MutationCtx,
  { loan, personId }: Owner,
  { place: [city, stateCode, postalCode], purpose, program }: DemoLoan,
  line: number,
): Promise<void> {
  const owner = { loanId: loan._id, personId, updatedAt: Date.now() };
  const livesThere = program !== "dscr30";
  // Whoever isn't buying is taken to own their present home, and so is every third line among the
  // buyers. The residence, the declarations and the first-time buyer answer all follow from this
  // one value.
  const owned = purpose !== "P" || line % 3 === 0;
  const home = await ctx.db
    .query("loanPersonResidences")
    .withIndex("by_personId", (q) => q.eq("personId", personId))
    .first();
  if (!home)
    await ctx.db.insert("loanPersonResidences", {
      ...owner,
      address: { addressLine1: `${12 + 7 * line} Fernhill Ave`, city, stateCode, postalCode },
      residencyType: "Current",
      residencyBasisType: owned ? "Own" : "Rent",
      reportedDurationMonths: 24 + (line % 9) * 7,
      monthlyRentAmountCents: owned ? undefined : 145_000 + line * 1000,
    });
  const known = await ctx.db
    .query("loanPersonDeclarations")
    .withIndex("by_personId", (q) => q.eq("personId", personId))
    .first();
  if (known) return;
  // Answers that depend on another one are left out when they don't apply, rather than set to
  // false. Prior ownership is given only by those who will live in the home, details of the prior
  // property only if they also own one, and the chapter only with a bankruptcy.
  await ctx.db.insert("loanPersonDeclarations", {
    ...owner,
    citizenshipResidencyType: "USCitizen",
    intentToOccupyType: livesThere ? "Yes" : "No",
    ...(livesThere && { homeownerPastThreeYearsType: owned ? "Yes" : "No" }),
    ...(livesThere && owned && { priorPropertyUsageType: "PrimaryResidence", priorPropertyTitleType: "Sole" }),
    ...(purpose === "P" && { specialBorrowerSellerRelationshipIndicator: false }),
    undisclosedBorrowedFundsIndicator: false,
    undisclosedMortgageApplicationIndicator: false,
    undisclosedCreditApplicationIndicator: false,
    propertyProposedCleanEnergyLienIndicator: false,
    undisclosedComakerOfNoteIndicator: false,
    outstandingJudgmentsIndicator: false,
    presentlyDelinquentIndicator: false,
    partyToLawsuitIndicator: false,
    priorPropertyDeedInLieuConveyedIndicator: false,
    priorPropertyShortSaleCompletedIndicator: false,
    priorPropertyForeclosureCompletedIndicator: false,
    bankruptcyIndicator: line % 17 === 0,
    ...(line % 17 === 0 && { bankruptcyChapters: [{ value: "ChapterThirteen" }] }),
    borrowerFirstTimeHomebuyerIndicator: !owned,
  });
}
