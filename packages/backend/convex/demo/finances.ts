/*
 * Gives each demo loan past the lead stage its debts and assets, and every fifth table entry a
 * rental property. Debts follow from the credit score and use the same amounts as the drawn credit
 * reports, whose code imports debtsFor and monthsOf from here. Savings follow from the computed
 * cash to close, so most loans are sized to cover it and a few are deliberately kept short. One
 * loan also has its property tax split into two installments. Rows are inserted without looking
 * for earlier ones, so a second run adds them again.
 */
import { LOAN_STAGES } from "@velto/loan/loan-lifecycle";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { saveHousingCosts } from "../lib/loan/housingCosts";
import { peopleOf } from "../lib/loan/loanPeople";
import { closingCosts } from "../lib/pricing/closingCosts";
import { accountNumber } from "../partners/credit";
import { demoHousingCosts, demoTaxNumber } from "./facts";
import { DEMO_LOANS, type DemoLoan } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

type Asset = Pick<Doc<"loanAssets">, "holderName" | "type" | "amount" | "fundsSourceType">;
type Debt = Omit<
  Doc<"loanLiabilities">,
  "_id" | "_creationTime" | "orgId" | "loanId" | "borrowerIds" | "entityIds" | "type"
> & { type: Doc<"loanLiabilities">["type"] };

const CAR = {
  holderName: "NORTHFIELD AUTO FINANCE",
  type: "Installment",
  accountType: "Installment",
  loanType: "AutoLoan",
};
const CARD = {
  holderName: "BLUESTEM CARD SERVICES",
  type: "Revolving",
  accountType: "Revolving",
  loanType: "CreditCard",
};
const STUDENT = {
  holderName: "FERNHILL STUDENT LOANS",
  type: "Installment",
  accountType: "Installment",
  loanType: "EducationalLoan",
};
const PERSONAL = {
  holderName: "QUARRY LANE CREDIT UNION",
  type: "PersonalLoan",
  accountType: "Installment",
  loanType: "UnsecuredLoan",
};

/**
 * Kept apart from the kinds above because it comes from refinancing and not from the credit score.
 */
const HOME = {
  holderName: "HARBORLIGHT MORTGAGE",
  type: "MortgageLoan" as const,
  accountType: "Mortgage",
  loanType: "ConventionalRealEstateMortgage",
};

type Kind = typeof CAR;

/** Monthly payments by credit score: who owes less scores better. */
export function debtsFor(score: number): readonly (readonly [Kind, number])[] {
  // Both limits are inclusive: 740 still gets the shortest list. The monthly totals are 445, 850
  // and 1,300.
  if (score >= 740)
    return [
      [CAR, 385],
      [CARD, 60],
    ];
  if (score >= 680)
    return [
      [CAR, 465],
      [STUDENT, 240],
      [CARD, 145],
    ];
  return [
    [CAR, 520],
    [STUDENT, 310],
    [CARD, 290],
    [PERSONAL, 180],
  ];
}

/**
 * Turns a monthly payment into a balance: a card payment of 60 over 34 months gives 2,040.
 */
export const monthsOf = ({ loanType }: Kind) => (loanType === "CreditCard" ? 34 : 41);

const opened = (line: number, index: number) =>
  `${2016 + ((line + 3 * index) % 9)}-${String(1 + ((line * 5 + index) % 12)).padStart(2, "0")}-15`;

/** Loans whose savings don't reach the closing. */
const SHORT_OF_FUNDS = new Set(["LAK-012", "RIV-011"]);

/** The borrowers' assets and debts. Leads have none yet: they are still to be asked. */
export async function addDemoFinances(ctx: MutationCtx, { orgId }: Demo): Promise<void> {
  for (const [index, entry] of DEMO_LOANS.entries()) {
    const loan = await loanWithKey(ctx, orgId, entry.key);
    // A missing loan is passed over, and the index still follows the table, which keeps the line
    // numbers stable.
    if (!loan || entry.stage === "lead") continue;
    const people = await peopleOf(ctx, loan._id);
    const [owner] = people;
    if (!owner) continue;
    // Only the first person owns the debts and assets, even when a couple borrows.
    const own = { orgId, loanId: loan._id, borrowerIds: [owner._id], entityIds: [] };
    await addDebts(ctx, loan, own, entry, index + 1);
    await addAssets(ctx, loan, own, entry, index + 1);
    if (index % 5 === 0) await addRental(ctx, loan, entry, index + 1);
    if (entry.key === "LAK-030") await payTaxesTwice(ctx, loan, entry);
  }
}

interface Own {
  orgId: Doc<"newLoans">["orgId"];
  loanId: Id<"newLoans">;
  borrowerIds: Id<"loanPeople">[];
  entityIds: string[];
}

async function addDebts(ctx: MutationCtx, loan: Doc<"newLoans">, own: Own, entry: DemoLoan, line: number) {
  // The same account numbers as the credit agency's: a report ordered later names the same accounts.
  const numbersOf = ({ holderName }: Pick<Kind, "holderName">) => {
    // Built from the first borrower's tax number and the holder's name, so both have to match the
    // agency's spelling.
    const accountId = accountNumber(demoTaxNumber(line, 0), holderName);
    return { accountId, reportedAs: accountId };
  };
  for (const [index, [kind, monthlyPayment]] of debtsFor(entry.score).entries()) {
    const balance = monthlyPayment * monthsOf(kind);
    // The limit is 1.6 times the balance, rounded up to the next 500: a balance of 15,785 gives
    // 25,256 and then 25,500.
    await ctx.db.insert("loanLiabilities", {
      ...own,
      ...(kind as Debt),
      ...numbersOf(kind),
      balance,
      highLimit: Math.ceil((balance * 1.6) / 500) * 500,
      monthlyPayment,
      dateOpened: opened(line, index),
    });
  }
  // What follows is the old mortgage, which a purchase doesn't have.
  if (entry.purpose === "P") return;
  // For a new loan of 300,000 the old balance is 318,000 when funds are short, 240,000 with cash
  // out and 295,500 otherwise. The shortage is tested first, so it wins over the purpose.
  const share = SHORT_OF_FUNDS.has(entry.key) ? 1.06 : entry.purpose === "C" ? 0.8 : 0.985;
  const balance = Math.round(entry.loan * share);
  const liabilityId = await ctx.db.insert("loanLiabilities", {
    ...own,
    ...HOME,
    ...numbersOf(HOME),
    balance,
    highLimit: Math.round(entry.value * 0.9),
    monthlyPayment: Math.round(balance * 0.0071),
    dateOpened: opened(line, 5),
  });
  // The payoff is a choice within a scenario, so it can be recorded only when the loan has an
  // active one.
  if (loan.activeScenarioId)
    await ctx.db.insert("loanLiabilityChoices", {
      liabilityId,
      scenarioId: loan.activeScenarioId,
      isBeingPaidOff: true,
      isExcluded: true,
    });
}

async function addAssets(ctx: MutationCtx, loan: Doc<"newLoans">, own: Own, entry: DemoLoan, line: number) {
  const scenario = loan.activeScenarioId && (await ctx.db.get(loan.activeScenarioId));
  // Without an active scenario there are no costs, and the cash to close counts as zero.
  const costs = scenario ? await closingCosts(ctx, loan, scenario) : undefined;
  // Cents become dollars. A negative amount, where the borrower receives money, counts as zero, so
  // it can't lower the savings.
  const cashToClose = Math.max(0, (costs?.working.summary.cashToCloseAmountCents ?? 0) / 100);
  // With 50,000 to bring and a loan of 300,000 this makes 60,000 + 6,750 = 66,750. A loan that is
  // short of funds gets a fifth of it, 13,350.
  const savings = cashToClose * 1.2 + 3 * entry.loan * 0.0075;
  const assets: Asset[] = [
    { holderName: "Harborlight Bank", type: "CheckingAccount", amount: entry.income * 1.4 },
    {
      holderName: "Quarry Lane Credit Union",
      type: "SavingsAccount",
      amount: SHORT_OF_FUNDS.has(entry.key) ? savings / 5 : savings,
    },
  ];
  // A gift would help to close the gap, so loans that are short of funds don't get one.
  if (line % 3 === 0 && !SHORT_OF_FUNDS.has(entry.key))
    assets.push({ holderName: "Parents", type: "GiftOfCash", amount: 10_000, fundsSourceType: "Parent" });
  if (line % 2 === 0)
    assets.push({ holderName: "Tidewell Retirement", type: "RetirementFund", amount: entry.income * 7 });
  // Fills the list to exactly 46 assets, with the small ones in front.
  if (entry.key === "LAK-030") assets.unshift(...manyAssets(46 - assets.length));
  // Compares positions in LOAN_STAGES, so it depends on that list being in order of progress.
  const isVerified = LOAN_STAGES.indexOf(entry.stage) >= LOAN_STAGES.indexOf("processing");
  for (const [index, { amount = 0, ...asset }] of assets.entries())
    await ctx.db.insert("loanAssets", {
      ...own,
      ...asset,
      amount: Math.round(amount),
      accountId: `••${1000 + ((line * 977 + index * 1213) % 9000)}`,
      isVerified,
    });
}

/**
 * manyAssets goes round this list, adding amounts from 350 to 3,249.
 */
const SMALL_HOLDINGS = [
  { holderName: "Millrace Brokerage", type: "Stock" },
  { holderName: "Millrace Brokerage", type: "MutualFund" },
  { holderName: "Treasury Direct Holdings", type: "SavingsBond" },
  { holderName: "Harborlight Bank", type: "CertificateOfDepositTimeDeposit" },
  { holderName: "Copperline Logistics", type: "StockOptions" },
] as const;

/** A borrower with small savings in many places. */
const manyAssets = (count: number): Asset[] =>
  Array.from({ length: count }, (_, index) => ({
    ...SMALL_HOLDINGS[index % SMALL_HOLDINGS.length]!,
    amount: 350 + ((index * 617) % 2900),
  }));

async function addRental(ctx: MutationCtx, loan: Doc<"newLoans">, entry: DemoLoan, line: number) {
  const [city, state, zip, county] = entry.place;
  // Worth 60% of the financed home, to the nearest thousand, and in the same town. A home of
  // 455,000 gives 273,000, and its rent of 1,911 is rounded to 1,910.
  const value = Math.round((entry.value * 0.6) / 1000) * 1000;
  await ctx.db.insert("loanProperties", {
    orgId: loan.orgId,
    loanId: loan._id,
    streetAddress: `${40 + 11 * line} Fernhill Ave`,
    city,
    state,
    zip,
    county,
    estimatedValue: value,
    propertyType: "singleFamily",
    classification: { type: "singleFamily" },
    usageType: "Investment",
    acquisitionDate: `${2008 + (line % 12)}-06-01`,
    yearBuilt: String(1948 + (line % 60)),
    annualPropertyTaxes: Math.round(value * 0.011),
    annualHoi: 1180,
    occupancyRate: 1,
    grossRentalIncome: Math.round((value * 0.007) / 10) * 10,
    updatedAt: loan.updatedAt,
  });
}

/** Half the yearly tax is due in spring, half in autumn, unless somebody has entered other costs. */
async function payTaxesTwice(ctx: MutationCtx, loan: Doc<"newLoans">, entry: DemoLoan) {
  // The installments are set aside because demoHousingCosts doesn't list them; they are tested on
  // their own below.
  const { propertyTaxInstallments, ...costs } = loan.housingCosts ?? {};
  // The comparison is strict, so a field that was never set differs from an expected null, and a
  // loan without housing costs doesn't pass.
  const isAsMade = Object.entries(demoHousingCosts(entry)).every(
    ([key, cost]) => costs[key as keyof typeof costs] === cost,
  );
  if (!isAsMade || propertyTaxInstallments?.length) return;
  const tax = loan.housingCosts?.annualPropertyTaxAmountCents ?? 0;
  // Rounding down and giving autumn the rest keeps the sum exact: 500,001 cents become 250,000 and
  // 250,001.
  const first = Math.floor(tax / 2);
  // Both dates fall in the calendar year after the loan's last update, counted in UTC.
  const year = new Date(loan.updatedAt).getUTCFullYear() + 1;
  for (const [id, amountCents, day] of [
    ["spring", first, "04-10"],
    ["autumn", tax - first, "10-10"],
  ] as const) {
    // The loan is read again before each save, so that the second one starts from a document that
    // already holds the first installment.
    const current = await ctx.db.get(loan._id);
    if (current)
      await saveHousingCosts(ctx, current, { taxInstallment: { id, amountCents, dueDate: `${year}-${day}` } });
  }
  // The frequency changes after the installments. From then on the costs differ from
  // demoHousingCosts, so another call returns early.
  const current = await ctx.db.get(loan._id);
  if (current) await saveHousingCosts(ctx, current, { propertyTaxPaymentFrequency: "semiannual" });
}
