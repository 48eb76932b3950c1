/*
 * Checks two calculations with tables of cases: monthlySums, which turns incomes, debts and houses
 * into monthly totals, and homesUnderLiens, which finds the house under each lien. The builders at
 * the top supply a let house and a mortgage that stays, so that a case states only what differs.
 * In all tables the subject property is the house with the id "home", whether or not a case lists
 * it. Cases of the first two tables that name no purpose are purchases.
 */
import { expect, test } from "vitest";
import type { DebtType } from "../debts/debt-kinds";
import { homesUnderLiens } from "./homes-under-liens";
import { type Debt, type House, monthlySums } from "./monthly-sums";

const yearly = (dollars: number) => ({ amountCents: dollars * 100, frequency: "annual" as const });
/**
 * By the month these are 200 of taxes, 100 of insurance and 50 of dues, which make the 350 and the
 * 50 that the cases below reckon with.
 */
const costs = { propertyTax: yearly(2400), homeownersInsurance: yearly(1200), associationDues: yearly(600) };
/**
 * Houses are let unless a case says otherwise. The expected sums count three quarters of a rent:
 * 2000 gives 1500, and less a mortgage of 1400 and dues of 50 that leaves an income of 50.
 */
const house = (_id: string, grossRentalIncome?: number, usageType = "Investment"): House => ({
  _id,
  usageType,
  costs,
  grossRentalIncome,
});
/**
 * `homeId` ties a debt to its house for monthlySums, whereas homesUnderLiens reads `propertyId`,
 * which cases pass in `more`. The balance must not be 0, or homesUnderLiens would pass over a
 * mortgage whose house isn't named.
 */
const mortgage = (monthlyPayment: number, homeId?: string, more: Partial<Debt> = {}): Debt => ({
  type: "MortgageLoan",
  balance: 100_000,
  monthlyPayment,
  homeId,
  isBeingPaidOff: false,
  isExcluded: false,
  ...more,
});

/**
 * What a case leaves out is filled in by the runner: no incomes, debts or houses, a primary
 * residence and a purchase.
 */
interface Case {
  incomes?: [type: string, dollars: number][];
  debts?: Debt[];
  houses?: House[];
  usage?: "PrimaryResidence" | "SecondHome" | "Investment";
  purpose?: "purchase" | "refinance";
}

/**
 * Taken off the other incomes whichever sign it is written with: 8000 less 1200.50 is 6799.50 both
 * times.
 */
const LOSS = "SelfEmploymentLoss";
/**
 * Net rents are added up before their sign decides where they go: -300 and 500 are an income of
 * 200, but -500 alone is a debt of 500 and leaves the base income of 8000 whole.
 */
const NET = "NetRentalIncome";
/**
 * A rent that stands both here and on a house counts once. If the amount is already on one house,
 * a second entry of 2000 can only belong to the other: with two houses, each mortgaged at 1400,
 * the income is 50 twice, or 100.
 */
const GROSS = "RealEstateOwnedGrossRentalIncome";
/**
 * Also cut to three quarters, so 2800 gives 2100.
 */
const SUBJECT = "ProposedGrossRentForSubjectProperty";
/**
 * Taken as it stands, without the cut and ahead of any rent on the house: -230 stays -230 beside a
 * rent of 2800.
 */
const CASH_FLOW = "SubjectPropertyNetCashFlow";

// Dollars a month. Beside a mortgage a house costs 50 for its dues, without one 350.
test.each<[string, Case, [income: number | undefined, debts: number, subject?: number]]>([
  ["nobody's income", {}, [undefined, 0]],
  [
    "a business that loses money",
    {
      incomes: [
        ["Base", 8000],
        [LOSS, 1200.5],
      ],
    },
    [6799.5, 0],
  ],
  [
    "the same, from a file that writes it below zero",
    {
      incomes: [
        ["Base", 8000],
        [LOSS, -1200.5],
      ],
    },
    [6799.5, 0],
  ],
  [
    "net rents that pay for each other",
    {
      incomes: [
        [NET, -300],
        [NET, 500],
      ],
    },
    [200, 0],
  ],
  [
    "a house let at a loss",
    {
      incomes: [
        ["Base", 8000],
        [NET, -500],
      ],
    },
    [8000, 500],
  ],
  ["a let house", { houses: [house("a", 2000)], debts: [mortgage(1400, "a")] }, [50, 0]],
  [
    "one that costs more",
    { houses: [house("a", 2000)], debts: [mortgage(1600, "a"), mortgage(900)] },
    [undefined, 1050],
  ],
  ["without a mortgage", { houses: [house("a", 2000)] }, [1150, 0]],
  [
    "whose mortgage somebody else pays",
    { houses: [house("a", 2000)], debts: [mortgage(1400, "a", { isExcluded: true })] },
    [1450, 0],
  ],
  [
    "that is sold",
    { houses: [house("a", 2000)], debts: [mortgage(1400, "a", { isBeingPaidOff: true })] },
    [undefined, 0],
  ],
  [
    "with its rent among the incomes",
    { houses: [house("a")], incomes: [[GROSS, 2000]], debts: [mortgage(1400, "a")] },
    [50, 0],
  ],
  [
    "with its rent in both places",
    { houses: [house("a", 2000)], incomes: [[GROSS, 2000]], debts: [mortgage(1400, "a")] },
    [50, 0],
  ],
  ["with a net rent", { houses: [house("a")], incomes: [[NET, 420]], debts: [mortgage(1400, "a")] }, [420, 0]],
  [
    "with net & gross rent",
    { houses: [house("a", 2000)], incomes: [[NET, 420]], debts: [mortgage(1400, "a")] },
    [420, 0],
  ],
  [
    "beside one told elsewhere",
    {
      houses: [house("a", 2000), house("b")],
      incomes: [[GROSS, 2000]],
      debts: [mortgage(1400, "a"), mortgage(1400, "b")],
    },
    [100, 0],
  ],
  [
    "a home kept for weekends",
    { houses: [house("a", undefined, "SecondHome")], debts: [mortgage(1400, "a")] },
    [undefined, 1450],
  ],
  ["the subject let", { houses: [house("home", 2800)], usage: "Investment" }, [undefined, 0, 2100]],
  [
    "its rent among the incomes",
    { houses: [house("home")], incomes: [[SUBJECT, 2800]], usage: "Investment" },
    [undefined, 0, 2100],
  ],
  [
    "its cash flow",
    { houses: [house("home", 2800)], incomes: [[CASH_FLOW, -230]], usage: "Investment" },
    [undefined, 0, -230],
  ],
  [
    "the subject let & refinanced, its rent in both places",
    {
      purpose: "refinance",
      houses: [house("home", 2800), house("a")],
      incomes: [
        [GROSS, 2000],
        [GROSS, 2800],
      ],
      usage: "Investment",
    },
    [1150, 0, 2100],
  ],
  [
    "its rent among those of the others",
    { purpose: "refinance", houses: [house("home")], incomes: [[GROSS, 2800]], usage: "Investment" },
    [undefined, 0, 2100],
  ],
  [
    "a duplex lived in",
    { houses: [{ ...house("home", 1600, "PrimaryResidence"), propertyType: "multiUnit" }] },
    [1200, 0],
  ],
  [
    "the same told twice",
    { houses: [{ ...house("home", 1600), propertyType: "multiUnit" }], incomes: [[SUBJECT, 1600]] },
    [1200, 0],
  ],
  [
    "the same with what counts of it, beside a house let at a loss",
    {
      houses: [{ ...house("home", 1600, "PrimaryResidence"), propertyType: "multiUnit" }],
      incomes: [
        [CASH_FLOW, 1200],
        [NET, -500],
      ],
    },
    [1200, 500],
  ],
  [
    "a duplex lived in beside the new house, its rent in both places",
    {
      houses: [{ ...house("a", 1600, "PrimaryResidence"), propertyType: "multiUnit" }],
      incomes: [[GROSS, 1600]],
      debts: [mortgage(1400, "a")],
      usage: "SecondHome",
    },
    [1200, 1450],
  ],
  [
    "a duplex for weekends",
    { houses: [{ ...house("home", 1600, "SecondHome"), propertyType: "multiUnit" }], usage: "SecondHome" },
    [undefined, 0],
  ],
])(
  "%s",
  (
    _,
    { incomes = [], debts = [], houses = [], usage = "PrimaryResidence", purpose = "purchase" },
    [income, owed, subject],
  ) => {
    // Incomes go in as cents, while the payments of debts and the rents of houses stay in dollars.
    const sums = monthlySums({
      scenario: { purpose: { kind: purpose }, proposedPropertyUsageType: { value: usage } },
      incomes: incomes.map(([value, dollars]) => ({ incomeType: { value }, monthlyAmountCents: dollars * 100 })),
      debts,
      houses,
      subjectPropertyId: "home",
      ownRentCents: 0,
    });
    // A case has one number for the subject, whichever of the two figures carries it. The cash
    // flow comes first, and one below zero counts too.
    const home = sums.subjectCashFlowAmountCents ?? sums.subjectRentAmountCents;
    // The `&&` lets undefined through, so a case can demand that a figure be absent and not 0. A
    // case without a third number demands that of the subject.
    expect([sums.monthlyIncomeAmountCents, sums.monthlyLiabilityAmountCents, home]).toEqual(
      [income, owed, subject].map((dollars) => dollars && Math.round(dollars * 100)),
    );
  },
);

/**
 * The type is set last, so `more` can't change it.
 */
const lien = (type: DebtType, monthlyPayment: number, more: Partial<Debt> = {}) => ({
  ...mortgage(monthlyPayment, undefined, more),
  type,
});
/**
 * The two let houses have equal rents and no value, so only their order tells them apart until a
 * case adds `estimatedValue`.
 */
const [home, own, let1, let2] = [
  house("home", undefined, "PrimaryResidence"),
  house("own", undefined, "PrimaryResidence"),
  house("let1", 1000),
  house("let2", 1000),
];
/**
 * Only with this purpose does "home" count among the houses that the borrowers already own and
 * that an unnamed mortgage may rest on.
 */
const refinance = { kind: "refinance" };

// Expected are the ids of the houses in the order of the debts, undefined where none is found.
// With mortgages of 900 and 2200 and let1 as the only house free, the greater is taken to rest on
// an unrecorded home and is skipped, so let1 goes to the 900.
test.each<[string, { purpose?: { kind: string }; houses: House[]; debts: Debt[] }, (string | undefined)[]]>([
  ["the only house", { houses: [home, let1], debts: [mortgage(900)] }, ["let1"]],
  [
    "a home that nobody has recorded",
    { houses: [home, let1], debts: [mortgage(900), mortgage(2200)] },
    ["let1", undefined],
  ],
  ["a recorded one", { houses: [home, let1, own], debts: [mortgage(900), mortgage(2200)] }, ["let1", "own"]],
  [
    "what somebody has said",
    { houses: [home, let1, own], debts: [mortgage(900), mortgage(2200, undefined, { propertyId: "let1" })] },
    ["own", "let1"],
  ],
  ["as many as houses", { houses: [home, let1, let2], debts: [mortgage(900), mortgage(800)] }, ["let1", "let2"]],
  [
    "the home that is sold",
    { houses: [home, let1], debts: [mortgage(900, undefined, { isBeingPaidOff: true }), mortgage(1100)] },
    [undefined, "let1"],
  ],
  [
    "the main home that is sold, entered after one for weekends",
    {
      houses: [home, house("weekend", undefined, "SecondHome"), own],
      debts: [mortgage(900, undefined, { isBeingPaidOff: true })],
    },
    ["own"],
  ],
  [
    "the more valuable of two let houses",
    {
      houses: [home, { ...let1, estimatedValue: 90_000 }, { ...let2, estimatedValue: 300_000 }],
      debts: [mortgage(900)],
    },
    ["let2"],
  ],
  [
    "a loan that was sold on",
    { houses: [home, let1], debts: [mortgage(0, undefined, { balance: 0 }), mortgage(900)] },
    [undefined, "let1"],
  ],
  [
    "the same, whose house a loan file names",
    { houses: [home, let1], debts: [mortgage(0, undefined, { balance: 0, propertyId: "let1" }), mortgage(900)] },
    [undefined, "let1"],
  ],
  [
    "a refinance",
    { purpose: refinance, houses: [home, let1], debts: [mortgage(900), mortgage(2200), lien("HELOC", 90)] },
    ["let1", "home", "home"],
  ],
  [
    "what a refinance pays off",
    {
      purpose: refinance,
      houses: [home, let1],
      debts: [mortgage(900, undefined, { isBeingPaidOff: true }), mortgage(2200)],
    },
    ["home", "let1"],
  ],
  ["debts without a house", { houses: [home, let1], debts: [lien("Revolving", 90)] }, [undefined]],
])("the homes of mortgages: %s", (_, { purpose = { kind: "purchase" }, houses, debts }, expected) => {
  // The map is keyed by the debt objects themselves, so the lookup has to use the same ones that
  // were passed in.
  const { homes } = homesUnderLiens(debts, { houses, purpose, subjectPropertyId: "home" });
  expect(debts.map((debt) => homes.get(debt)?._id)).toEqual(expected);
});

// A match is sure when one lien meets one free house. Two houses for a mortgage of 900 make it a
// guess, and so do two mortgages for one house; there the 2200 isn't listed, since it gets no
// house at all. Once the 2200 is named for let1, no house is left for the 900 and nothing is
// guessed.
test.each<[string, House[], Debt[], number[]]>([
  ["one mortgage, one house", [home, let1], [mortgage(900)], []],
  ["one mortgage, two houses", [home, let1, let2], [mortgage(900)], [900]],
  ["two mortgages, one of them on a home that isn't recorded", [home, let1], [mortgage(900), mortgage(2200)], [900]],
  ["the same, once one is named", [home, let1], [mortgage(900), mortgage(2200, undefined, { propertyId: "let1" })], []],
])("whose home is only likely: %s", (_, houses, debts, expected) => {
  const { assumed } = homesUnderLiens(debts, { houses, purpose: { kind: "purchase" }, subjectPropertyId: "home" });
  // Debts are told apart by their payment here, so the payments within a case must differ.
  expect([...assumed].map(({ monthlyPayment }) => monthlyPayment)).toEqual(expected);
});
