/*
 * Checks the verdicts that products of the real catalog give on sample loans, down to the
 * sentences a loan officer reads. Most tests start from the complete loan that loan() builds and
 * change only the facts they are about. answers() then runs a fixed shelf of products over it,
 * while other tests evaluate a single product or one rule's condition. The last ones look at the
 * catalog itself: the order of its rules and the uniqueness of its ids.
 */
import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { expect, test } from "vitest";
import { evaluateInvestorProduct, loanLimitFacts, missingFactsOf, olderLimitsNote, reasonsOf } from "./eligibility";
import { INVESTOR_PRODUCTS, INVESTOR_PRODUCTS_BY_ID } from "./investor-products";
import { evaluateCondition } from "./utils";

/** A single-family home in San Diego bought with 20 % down by a borrower with good credit. */
function loan(facts: PricingInputs = {}): PricingInputs {
  const loanFacts: PricingInputs = {
    loanPurpose: "purchase",
    loanAmount: 600_000,
    termMonths: 360,
    rateType: "fixed",
    noteRatePercent: 6.5,
    interestOnly: false,
    lienPosition: "first",
    ltvPercent: 80,
    maximumLtvPercent: 80,
    dtiPercent: 38,
    creditScoreModel: "fico",
    qualifyingCreditScore: 742,
    occupancy: "primary",
    propertyType: "singleFamily",
    numberOfUnits: 1,
    state: "CA",
    county: "SAN DIEGO COUNTY",
    loanLimitYear: 2027,
    subordinateFinancing: false,
    escrowWaived: false,
    aus: "du",
    firstTimeBuyer: true,
    noCreditEvent: true,
    foreignNational: false,
    itin: false,
    nonWarrantableCondo: false,
    shortTermRental: false,
    temporaryBuydown: "none",
    texas50a6: false,
    lenderPaidMi: false,
    ...facts,
  };
  // The limit facts are worked out after the overrides are merged, so a changed amount, county or
  // unit count is reflected in them. They are spread last and therefore win over a highBalance or
  // highCostArea passed in, as long as limits are found for the loan.
  return { ...loanFacts, ...loanLimitFacts(loanFacts) };
}

/**
 * Three tests compare the answers of the whole shelf, so an id added here needs an expected answer
 * in each of them.
 */
const SHELF = [
  "newrez:cf30",
  "newrez:chbf30",
  "newrez:nrsvf30",
  "newrez:nrsef30",
  "uwm:fha-fixed-rate-16-30-year",
  "rocket_pro:v30s",
  "rocket_pro:dt30",
  "rocket_pro:home-equity-20",
  "uwm:elite-fixed-21-30",
  "uwm:high-balance-21-30-year",
  "uwm:jumbo-blue-30-year",
];

/** The sentences that a loan officer reads for each product on the shelf. */
function answers(facts: PricingInputs) {
  return Object.fromEntries(
    SHELF.map((id) => {
      // An id that the catalog no longer holds gives undefined here, and the evaluation throws
      // instead of skipping the product.
      const result = evaluateInvestorProduct(INVESTOR_PRODUCTS_BY_ID.get(id)!, facts);
      // One failed rule makes a product ineligible even while others are open, so facts still
      // missing are not listed beside the reasons.
      if (result.status === "ineligible") return [id, reasonsOf(result).join(" ")];
      return [id, result.status === "needsFacts" ? `needs ${missingFactsOf(result).join(", ")}` : result.status];
    }),
  );
}

test("a purchase above the county's limit", () => {
  // At 1,150,000 the balance is high and also above the county's limit. A standard product such as
  // newrez:cf30 thus fails twice, first by its own balance rule and then by the limit that
  // evaluateRules appends. newrez:chbf30 wants a high balance and fails only by the limit. A
  // product without any rules answers "notPriceable", whatever the loan.
  expect(answers(loan({ loanAmount: 1_150_000 }))).toEqual({
    "newrez:cf30": "Select a standard balance loan. The loan amount exceeds the county's conforming limit.",
    "newrez:chbf30": "The loan amount exceeds the county's conforming limit.",
    "newrez:nrsvf30": "Select an investment property.",
    "newrez:nrsef30": "needs documentation",
    "uwm:fha-fixed-rate-16-30-year":
      "Select the matching balance category. The loan amount exceeds the county's FHA limit.",
    "rocket_pro:v30s": "Select a standard balance loan. Select a rate/term refinance.",
    "rocket_pro:dt30": "Select an investment property.",
    "rocket_pro:home-equity-20":
      "Select a second lien. Select a term between 20 and 20 years. Rocket Home Equity requires taxes & insurance to be paid without escrow. Select an escrow waiver.",
    "uwm:elite-fixed-21-30":
      "Select the matching balance category. The loan amount exceeds the county's conforming limit.",
    "uwm:high-balance-21-30-year": "The loan amount exceeds the county's conforming limit.",
    "uwm:jumbo-blue-30-year": "notPriceable",
  });
});

test("a condo whose project the agencies don't warrant", () => {
  const {
    "newrez:cf30": bought,
    "newrez:nrsef30": kept,
    "uwm:elite-fixed-21-30": own,
  } = answers(loan({ propertyType: "condo", nonWarrantableCondo: true }));
  const reason = "Select the non-warrantable condo program for this property.";
  // The sentence has to appear once per product. evaluateRules adds it for conventional products
  // only if no outcome carries the same message already, so an investor's own rule doesn't double
  // it.
  expect([bought, own, kept]).toEqual([reason, reason, "needs documentation"]);
});

test("a first home in Ohio with a low score and much debt", () => {
  const facts = loan({
    loanAmount: 289_500,
    ltvPercent: 96.5,
    maximumLtvPercent: 96.5,
    qualifyingCreditScore: 605,
    dtiPercent: 47,
    state: "OH",
    county: "FRANKLIN COUNTY",
  });
  // The score of 605 and the debts of 47 % rule out rocket_pro:v30s, which allows 45 % between 580
  // and 619. newrez:cf30 stays eligible, since the rules built in newrez-products.ts look at
  // neither score, debts nor leverage. At 289,500 the balance is standard, so the high balance
  // products now fail by their balance rule.
  expect(answers(facts)).toEqual({
    "newrez:cf30": "eligible",
    "newrez:chbf30": "Select a high balance loan.",
    "newrez:nrsvf30": "Select an investment property.",
    "newrez:nrsef30": "needs documentation",
    "uwm:fha-fixed-rate-16-30-year": "eligible",
    "rocket_pro:v30s":
      "Select a rate/term refinance. Rocket FHA & VA loans with FICO 580–619 require DTI of 45% or less. Reduce debt or the loan amount.",
    "rocket_pro:dt30":
      "Select an investment property. Rocket DSCR requires at least 660 FICO through 75% LTV/CLTV/HCLTV, or 700 through 80%. Improve the score or reduce leverage.",
    "rocket_pro:home-equity-20":
      "Select a second lien. Select a term between 20 and 20 years. Rocket Home Equity requires taxes & insurance to be paid without escrow. Select an escrow waiver.",
    "uwm:elite-fixed-21-30": "Reduce leverage or select a product for this occupancy, purpose & unit count.",
    "uwm:high-balance-21-30-year":
      "Select the matching balance category. Reduce leverage or select a product for this occupancy, purpose & unit count.",
    "uwm:jumbo-blue-30-year": "notPriceable",
  });
});

test("cash out of a rental house in Texas whose rent isn't known", () => {
  const facts = loan({
    loanPurpose: "refiCashOut",
    occupancy: "investment",
    cashOutAmount: 90_000,
    loanAmount: 300_000,
    ltvPercent: 70,
    maximumLtvPercent: 70,
    state: "TX",
    county: "TRAVIS COUNTY",
  });
  // No rule of rocket_pro:dt30 fails any more, so its open question about the missing dscr comes
  // to light.
  expect(answers(facts)).toEqual({
    "newrez:cf30": "eligible",
    "newrez:chbf30": "Select a high balance loan.",
    "newrez:nrsvf30": "eligible",
    "newrez:nrsef30": "needs documentation",
    "uwm:fha-fixed-rate-16-30-year": "Select a primary residence or an eligible streamline/IRRRL program.",
    "rocket_pro:v30s": "Select a rate/term refinance.",
    "rocket_pro:dt30": "needs dscr",
    "rocket_pro:home-equity-20":
      "Select a second lien. Select a term between 20 and 20 years. Rocket Home Equity supports primary residences & second homes. Choose another product for investment property. Rocket Home Equity is unavailable in Texas. Choose another product. Rocket Home Equity requires taxes & insurance to be paid without escrow. Select an escrow waiver.",
    "uwm:elite-fixed-21-30": "eligible",
    "uwm:high-balance-21-30-year": "Select the matching balance category.",
    "uwm:jumbo-blue-30-year": "notPriceable",
  });
});

test("the county's limit doesn't hold for jumbo products", () => {
  const jumbo = INVESTOR_PRODUCTS_BY_ID.get("newrez:jegf30")!;
  // The same amount that exceeds the county's limit above passes here: without a rule on
  // highBalance, evaluateRules returns before it looks at that limit.
  expect(evaluateInvestorProduct(jumbo, loan({ loanAmount: 1_150_000 })).status).toBe("eligible");
});

test("a high balance waits for the county, a standard one doesn't", () => {
  const highBalance = INVESTOR_PRODUCTS_BY_ID.get("newrez:chbf30")!;
  const standard = INVESTOR_PRODUCTS_BY_ID.get("newrez:cf30")!;
  // Explicit undefined is needed to take the facts away, because the spread in loan() would
  // otherwise keep its defaults.
  const facts = { county: undefined, numberOfUnits: undefined };
  const open = evaluateInvestorProduct(highBalance, loan({ ...facts, loanAmount: 900_000 }));
  // The order comes from the rules. The balance rule lacks highBalance, which askedFor replaces by
  // numberOfUnits, the only one of its sources not entered. The county limit then lacks county and
  // numberOfUnits, and the repeated fact is dropped.
  expect([open.status, missingFactsOf(open)]).toEqual(["needsFacts", ["numberOfUnits", "county"]]);
  // 600,000 lies below the base limit for one unit, so neither the county nor the number of units
  // can change the verdict.
  expect(evaluateInvestorProduct(standard, loan(facts)).status).toBe("eligible");
});

test("a house of five units has no limits that a balance could be measured by", () => {
  const facts = loan({ numberOfUnits: 5 });
  const highBalance = evaluateInvestorProduct(INVESTOR_PRODUCTS_BY_ID.get("newrez:chbf30")!, facts);
  // Only the unit count may be given as a reason: a balance that can't be measured must stay open,
  // not fail.
  expect(reasonsOf(highBalance)).toEqual(["Select a property with 1 to 4 units."]);
});

// The note needs both a year later than the known limits and an amount above their base. The
// second row lacks the later year, the third the amount.
test.each([
  [900_000, 2027, "The loan limits of 2027 aren't known here yet. Those of 2026 are used."],
  [900_000, 2026, undefined],
  [600_000, 2027, undefined],
])("a loan of %d in %d", (loanAmount, loanLimitYear, note) => {
  expect(olderLimitsNote(loan({ loanAmount, loanLimitYear }))).toBe(note);
});

test("the first program that fits is the one priced", () => {
  const fha = INVESTOR_PRODUCTS_BY_ID.get("uwm:fha-fixed-rate-16-30-year")!;
  // A second home fails the residence rule unless the program is a streamline, so the evaluation
  // has to pass over programs with more failures and settle on fhaStreamline.
  const refinance = loan({ loanPurpose: "refi", occupancy: "secondary" });
  expect(evaluateInvestorProduct(fha, refinance)).toMatchObject({
    status: "eligible",
    inputs: { programProvider: "fha", productProgram: "fhaStreamline" },
  });
});

// Each row names the end of a rule's id, a product, the facts that differ from the default loan,
// and the expected match; null means that missing facts leave it open. Several rows come in pairs
// around a bound, such as 75 and 76 % for nonqm-matrix. For government-low-fico-dti the score
// model is missing twice: debts of 50 % leave the rule open, while 40 % meets the bound of 45 %
// under any model.
test.each<[rule: string, product: string, facts: PricingInputs, holds: boolean | null]>([
  [
    "manufactured",
    "uwm:conf-conv-21-30-year",
    { propertyType: "manufactured", loanPurpose: "refiCashOut", aus: "lpa" },
    false,
  ],
  ["manufactured", "uwm:conf-conv-21-30-year", { propertyType: "manufactured", loanPurpose: "refiCashOut" }, true],
  ["guideline:leverage", "uwm:conf-conv-21-30-year", { maximumLtvPercent: 97 }, true],
  ["guideline:leverage", "uwm:high-balance-21-30-year", { maximumLtvPercent: 97 }, false],
  [
    "guideline:leverage",
    "uwm:conf-conv-21-30-year",
    { numberOfUnits: 2, occupancy: "secondary", maximumLtvPercent: 10 },
    false,
  ],
  ["elite-subordinate-leverage", "uwm:conf-conv-21-30-year", { numberOfUnits: 2, maximumLtvPercent: 96 }, false],
  ["high-ltv", "uwm:conf-conv-21-30-year", { maximumLtvPercent: 96 }, true],
  ["high-ltv", "uwm:conf-conv-21-30-year", { maximumLtvPercent: 96, aus: "lpa" }, false],
  ["buydown", "uwm:elite-fixed-21-30", { temporaryBuydown: "2-1", loanPurpose: "refi" }, false],
  ["buydown", "uwm:conf-conv-21-30-year", { temporaryBuydown: "2-1", loanPurpose: "refi" }, true],
  [
    "va-cashout-term",
    "uwm:va-jumbo-16-30-year",
    { loanPurpose: "refiCashOut", productProgram: "standard", ltvPercent: 91, termMonths: 240, highBalance: true },
    false,
  ],
  ["usda-purpose", "uwm:usda-30-year-fixed", { loanPurpose: "refi", existingAgencyLoan: "fannie" }, false],
  [
    "government-low-fico-dti",
    "rocket_pro:f30",
    { qualifyingCreditScore: 600, dtiPercent: 50, creditScoreModel: undefined },
    null,
  ],
  [
    "government-low-fico-dti",
    "rocket_pro:f30",
    { qualifyingCreditScore: 600, dtiPercent: 40, creditScoreModel: undefined },
    true,
  ],
  [
    "dscr-cashout-proceeds",
    "rocket_pro:dt30",
    { loanPurpose: "refiCashOut", cashOutAmount: 1_200_000, maximumLtvPercent: 64 },
    true,
  ],
  [
    "dscr-cashout-proceeds",
    "rocket_pro:dt30",
    { loanPurpose: "refiCashOut", cashOutAmount: 1_200_000, maximumLtvPercent: 65, delayedFinancing: false },
    false,
  ],
  [
    "nonqm-matrix",
    "rocket_pro:nqt30",
    { loanAmount: 1_800_000, qualifyingCreditScore: 680, maximumLtvPercent: 75 },
    true,
  ],
  [
    "nonqm-matrix",
    "rocket_pro:nqt30",
    { loanAmount: 1_800_000, qualifyingCreditScore: 680, maximumLtvPercent: 76 },
    false,
  ],
  ["credit-event", "rocket_pro:nqt30", { creditEventMonths: 47 }, false],
  ["hel-tennessee", "rocket_pro:home-equity-20", { state: "TN", termMonths: 240 }, false],
  ["self-employment", "newrez:nrssse10a", { selfEmployed: true }, null],
  ["term", "rocket_pro:a30", { termMonths: 311 }, false],
])("%s of %s with %o: %s", (rule, product, facts, holds) => {
  // The first id with this ending is taken, so an ending must be long enough to be unambiguous:
  // "leverage" alone would also fit elite-subordinate-leverage, hence "guideline:leverage" in the
  // rows.
  const { condition } = INVESTOR_PRODUCTS_BY_ID.get(product)!.eligibility.find(({ id }) => id.endsWith(rule))!;
  // The row's facts are laid over a finished loan, so highBalance is not worked out again from
  // them. A row that depends on it has to state it, as the one for va-cashout-term does. No
  // program is chosen from the product here either.
  expect(evaluateCondition(condition, { ...loan(), ...facts }).matches).toBe(holds);
});

test.each([
  ["newrez:nrsv7ioap3", "program rate-type interest-only lien loan-type arm-period prepayment rental investment"],
  ["newrez:nrssa6f302", "program rate-type interest-only lien loan-type term documentation texas-a6"],
  ["newrez:crenowf30", "program rate-type interest-only lien loan-type balance refinance"],
  [
    "rocket_pro:v30sj",
    "program rate-type interest-only lien loan-type balance term refinance government-low-fico-dti government-low-fico-jumbo va-irrrl-wv escrow-ltv va-escrow-fico",
  ],
  [
    "uwm:5-6-sofr-arm",
    "provider rate-type balance term amortization lien program units leverage elite-subordinate-leverage elite-multi-leverage high-ltv manufactured property warrantable texas-a6 buydown arm-period",
  ],
])("%s states its reasons in order", (id, rules) => {
  // The greedy pattern cuts everything through the last colon, so an id ending in
  // "guideline:leverage" leaves "leverage".
  const ids = INVESTOR_PRODUCTS_BY_ID.get(id)!.eligibility.map((rule) => rule.id.replace(/.*:/, ""));
  // reasonsOf keeps the order of the rules, so moving one changes the text that answers() joins
  // together.
  expect(ids.join(" ")).toBe(rules);
});

test("no id hides a product, and no rule another one", () => {
  const products = Object.values(INVESTOR_PRODUCTS).flat();
  // A map keeps one entry per key, so a repeated id would make it smaller than the list.
  expect(INVESTOR_PRODUCTS_BY_ID.size).toBe(products.length);
  for (const { eligibility } of products)
    expect(new Set(eligibility.map((rule) => rule.id)).size).toBe(eligibility.length);
});
