/*
 * Turns the investor's guidelines into eligibility rules, each with a condition, a message for the
 * user and a citation of the document behind it. Small condition builders are combined into rule
 * sets, and `rocketGuidelineRules` picks the set for a product. DSCR, Non-QM and home equity
 * products get a complete shared set by group; other products get rules put together from their
 * provider, programs and balance. Most rules are built while the module loads, so a citation of an
 * unknown document fails on import. Nothing here evaluates a loan.
 */
import { documents } from "./documents";
import type { RocketProductSpec } from "./rocket-specs";
import type { Condition, EligibilityRule, GuidelineSource } from "../../types";
import { all, any, between, compare, eq, not, oneOf } from "../../utils/bindings";

/**
 * The condition says what must be true of an acceptable loan. A limit for some loans only is
 * therefore written as "not that case, or within the limit", so that other loans pass. The prefix
 * keeps these ids apart from other rules: "units" becomes "rocket-guideline:units".
 */
export const requireRule = (
  id: string,
  condition: Condition,
  message: string,
  source: GuidelineSource,
): EligibilityRule => ({ id: `rocket-guideline:${id}`, effect: "require", condition, message, source });

/**
 * Cites a page of a listed document. The name is looked up instead of repeated, so it has one
 * place to change. An unknown id throws, which for the constants below means on import and not
 * when a loan is priced.
 */
export function pdf(documentId: string, page: number, section: string): GuidelineSource {
  const document = documents.find(({ id }) => id === documentId);
  if (!document) throw new Error(`Unknown Rocket guideline: ${documentId}`);
  return { documentId, fileName: document.fileName, page, section };
}

/**
 * Counterpart of `pdf` for the workbook, citing a cell range such as "C81" on its single sheet in
 * place of a page.
 */
export function expansion(range: string): GuidelineSource {
  const document = documents.find(({ id }) => id === "dscr-expansion-2026-04");
  if (!document) throw new Error("Rocket DSCR expansion is missing");
  return { fileName: document.fileName, sheet: "DSCR", range };
}

/**
 * These shortcuts fix the document, so that a rule names only page and section. As constants they
 * must stand above the rule sets, which call them during loading.
 */
const dscrGuide = (page: number, section: string) => pdf("dscr-2025-09-29", page, section);
const nonQmGuide = (page: number, section: string) => pdf("nonqm-2026-02-17", page, section);
const homeEquityOverview = (page: number, section: string) => pdf("hel-2024-08-01", page, section);
const ficoBandGuide = (page: number, section: string) => pdf("fha-va-fico-2022-08-08", page, section);

/**
 * With the next condition this splits loans into cash-out on one side and purchase or plain
 * refinance on the other. Limits that branch on the pair accept no other purpose.
 */
const cashOut = eq("loanPurpose", "refiCashOut");
const purchaseOrRefinance = oneOf("loanPurpose", ["purchase", "refi"]);
const units = between("numberOfUnits", 1, 4);
const oneUnit = eq("numberOfUnits", 1);
/**
 * Tests `maximumLtvPercent`, the figure behind the messages that speak of LTV/CLTV/HCLTV. The
 * escrow rule tests `ltvPercent` instead, so the two are not interchangeable.
 */
const maximumLeverage = (percent: number) => compare("maximumLtvPercent", "lte", percent);
const scoreLtv = (score: number, ltv: number) =>
  all(compare("qualifyingCreditScore", "gte", score), maximumLeverage(ltv));

/**
 * The order matters and the compiler cannot guard it, since all three are numbers: loan cap,
 * lowest score, highest leverage.
 */
type MatrixRow = readonly [maximumLoan: number, minimumScore: number, maximumLeverage: number];

/**
 * A loan passes if a single row admits it on all three figures, so rows may overlap and their
 * order is irrelevant. In the primary purchase table, $2,200,000 at score 710 and 78% fits the row
 * for 2,500,000, 700 and 80. At $1,800,000, score 690 and 78% none fits: the 660 row for 2,000,000
 * stops at 75%, and the higher rows want at least 700.
 */
const matrixRows = (rows: readonly MatrixRow[]) =>
  any(...rows.map(([loan, score, leverage]) => all(compare("loanAmount", "lte", loan), scoreLtv(score, leverage))));

/** The same limit stands in the guides of both non-agency programs. */
const cashOutProceeds = any(
  not(cashOut),
  eq("delayedFinancing", true),
  compare("maximumLtvPercent", "lt", 65),
  compare("cashOutAmount", "lte", 1_000_000),
);

/**
 * Requirements common to both non-agency programs. The flag chooses the guide to cite and the
 * property types, where cooperatives are allowed for Non-QM only. The credit event rule passes
 * either with no event on record or with at least 48 months since it.
 */
export function nonAgencyRules(dscr: boolean): EligibilityRule[] {
  // Takes both page numbers because the same requirement stands on different pages: derogatory
  // credit is on page 5 of the DSCR guide and page 4 of the Non-QM guide.
  const source = (dscrPage: number, nonQmPage: number, section: string) =>
    dscr ? dscrGuide(dscrPage, section) : nonQmGuide(nonQmPage, section);
  return [
    requireRule(
      "fico-model",
      eq("creditScoreModel", "fico"),
      "Rocket requires a FICO score for this product. Select FICO credit evidence.",
      source(1, 2, "Eligibility Matrix"),
    ),
    requireRule(
      "units",
      units,
      "Rocket supports 1–4 units for this product. Choose a supported property.",
      source(1, 2, "Eligibility Matrix"),
    ),
    requireRule(
      "residency",
      all(eq("foreignNational", false), eq("itin", false)),
      "Rocket requires an eligible U.S. resident with a valid SSN. Choose a product that supports this borrower.",
      source(2, 3, "Residency / Eligible Clients"),
    ),
    requireRule(
      "credit-event",
      any(eq("noCreditEvent", true), compare("creditEventMonths", "gte", 48)),
      "Rocket requires 48 months after a qualifying derogatory credit event. Verify the event date or choose another product.",
      source(5, 4, "Derogatory Credit"),
    ),
    requireRule(
      "property-type",
      oneOf("propertyType", dscr ? ["singleFamily", "condo"] : ["singleFamily", "condo", "cooperative"]),
      "This property type is ineligible for Rocket's selected product. Choose a supported property or another product.",
      source(5, 4, "Eligible & Ineligible Properties"),
    ),
  ];
}

/**
 * Several rules narrow each other. Score 700 allows 80% leverage, but the separate cash-out rule
 * stops at 75%, and a loan of $2,800,000 passes for a purchase yet exceeds the cash-out cap of
 * $2,500,000. The two score pairs are alternatives: score 680 at 78% fails, being over 75% and
 * under 700.
 */
export const dscrRules: readonly EligibilityRule[] = [
  ...nonAgencyRules(true),
  requireRule(
    "dscr-minimum",
    compare("dscr", "gte", 1),
    "Rocket DSCR requires a ratio of at least 1.00. Increase qualifying rent, reduce the loan amount or select a lower rate.",
    dscrGuide(1, "DSCR Program — Investment Property Only"),
  ),
  requireRule(
    "dscr-minimum-loan",
    compare("loanAmount", "gte", 100_000),
    "Rocket DSCR requires a loan amount of at least $100,000. Increase the loan amount or choose another product.",
    expansion("C81"),
  ),
  requireRule(
    "dscr-maximum-loan",
    any(
      all(purchaseOrRefinance, compare("loanAmount", "lte", 3_000_000)),
      all(cashOut, compare("loanAmount", "lte", 2_500_000)),
    ),
    "Rocket DSCR allows up to $3,000,000 for purchase or rate/term refinance & $2,500,000 for cash-out. Reduce the loan amount.",
    dscrGuide(1, "DSCR Program — Loan Amount"),
  ),
  requireRule(
    "dscr-credit-ltv",
    any(scoreLtv(660, 75), scoreLtv(700, 80)),
    "Rocket DSCR requires at least 660 FICO through 75% LTV/CLTV/HCLTV, or 700 through 80%. Improve the score or reduce leverage.",
    expansion("C60:M68"),
  ),
  requireRule(
    "dscr-cashout-ltv",
    any(not(cashOut), maximumLeverage(75)),
    "Rocket DSCR cash-out is limited to 75% LTV/CLTV/HCLTV. Reduce the loan amount.",
    expansion("C70:M73"),
  ),
  requireRule(
    "dscr-cashout-proceeds",
    cashOutProceeds,
    "Rocket DSCR limits cash-out to $1,000,000 at 65% LTV/CLTV/HCLTV or higher, except delayed financing. Reduce cash-out.",
    expansion("C79"),
  ),
  requireRule(
    "dscr-purchase-subordinate",
    any(not(eq("loanPurpose", "purchase")), eq("subordinateFinancing", false)),
    "Rocket DSCR does not allow new subordinate financing. Remove the subordinate loan or choose another product.",
    dscrGuide(5, "Subordinate Financing"),
  ),
];

const primary = eq("occupancy", "primary");
const secondary = eq("occupancy", "secondary");
const investment = eq("occupancy", "investment");

/**
 * One branch for each pairing of occupancy with cash-out or other purposes. Second homes and
 * investment properties need a single unit throughout. For a primary residence, only the two lower
 * cash-out tiers do, so a two-unit home with score 690 fails even at 60%, while score 700 would
 * pass up to 80%. The caps for condos, several units and P&L stand in separate rules below and can
 * cut what a row here allows.
 */
const nonQmMatrix = any(
  all(
    primary,
    purchaseOrRefinance,
    matrixRows([
      [1_500_000, 660, 80],
      [2_000_000, 660, 75],
      [2_000_000, 700, 85],
      [2_000_000, 740, 90],
      [2_500_000, 700, 80],
      [3_000_000, 700, 75],
      [3_500_000, 700, 65],
    ]),
  ),
  all(
    primary,
    cashOut,
    compare("loanAmount", "lte", 2_500_000),
    any(scoreLtv(700, 80), all(oneUnit, any(scoreLtv(680, 70), scoreLtv(660, 65)))),
  ),
  all(
    secondary,
    oneUnit,
    purchaseOrRefinance,
    matrixRows([
      [1_500_000, 700, 85],
      [1_500_000, 660, 80],
      [2_000_000, 680, 75],
      [2_000_000, 660, 70],
      [2_500_000, 700, 80],
      [3_000_000, 740, 75],
      [3_500_000, 740, 65],
    ]),
  ),
  all(secondary, oneUnit, cashOut, matrixRows([[2_500_000, 740, 80]])),
  all(
    investment,
    oneUnit,
    purchaseOrRefinance,
    matrixRows([
      [3_000_000, 720, 75],
      [3_000_000, 700, 70],
      [3_500_000, 700, 65],
    ]),
  ),
  all(investment, oneUnit, cashOut, matrixRows([[2_500_000, 740, 70]])),
);

/**
 * The matrix gives the widest limits and the later rules trim them. A condo bought as a primary
 * residence for $2,000,000 at score 740 fits the matrix at 90% but fails the 85% cap, and P&L
 * documentation lowers the cap to 80%.
 */
export const nonQmRules: readonly EligibilityRule[] = [
  ...nonAgencyRules(false),
  requireRule(
    "nonqm-minimum-loan",
    compare("loanAmount", "gte", 125_000),
    "Rocket Non-QM requires a loan amount of at least $125,000. Increase the loan amount or choose another product.",
    nonQmGuide(2, "Matrix — Footnote 1"),
  ),
  requireRule(
    "nonqm-dti",
    compare("dtiPercent", "lte", 50),
    "Rocket Non-QM requires DTI of 50% or less. Reduce debt or the loan amount.",
    nonQmGuide(2, "Eligibility Matrix — DTI"),
  ),
  requireRule(
    "nonqm-matrix",
    nonQmMatrix,
    "This loan falls outside Rocket's Non-QM loan amount, FICO & LTV/CLTV/HCLTV matrix for its occupancy, purpose & units. Reduce leverage or choose another product.",
    nonQmGuide(2, "Rocket Non-QM Matrix"),
  ),
  requireRule(
    "nonqm-condo-multiunit-ltv",
    any(not(any(eq("propertyType", "condo"), compare("numberOfUnits", "gt", 1))), maximumLeverage(85)),
    "Rocket Non-QM limits condos & 2–4 units to 85% LTV/CLTV/HCLTV. Reduce the loan amount.",
    nonQmGuide(2, "Matrix — Footnote 2"),
  ),
  requireRule(
    "nonqm-pnl-ltv",
    any(not(eq("documentation", "pnl")), maximumLeverage(80)),
    "Rocket Non-QM limits P&L qualification to 80% LTV/CLTV/HCLTV. Reduce leverage or use another documentation method.",
    nonQmGuide(2, "Matrix — Footnote 3"),
  ),
  requireRule(
    "nonqm-cashout-proceeds",
    cashOutProceeds,
    "Rocket Non-QM limits cash-out to $1,000,000 at 65% LTV/CLTV/HCLTV or higher, except delayed financing. Reduce cash-out.",
    nonQmGuide(2, "Matrix — Footnote 1"),
  ),
];

/**
 * State rules let loans from other states through: 240 months is refused in Tennessee only, and
 * the 12% rate cap binds in Hawaii only. The last rule demands an escrow waiver, where other
 * products merely restrict one, so the general escrow rules must not be added to this set.
 */
export const homeEquityRules: readonly EligibilityRule[] = [
  requireRule(
    "hel-occupancy",
    oneOf("occupancy", ["primary", "secondary"]),
    "Rocket Home Equity supports primary residences & second homes. Choose another product for investment property.",
    homeEquityOverview(16, "Eligible Occupancy Type"),
  ),
  requireRule(
    "hel-property",
    oneOf("propertyType", ["singleFamily", "condo"]),
    "Rocket Home Equity supports single-family homes, PUDs & condos. Choose a supported property or another product.",
    homeEquityOverview(16, "Eligible Property Types"),
  ),
  requireRule(
    "hel-texas",
    not(eq("state", "TX")),
    "Rocket Home Equity is unavailable in Texas. Choose another product.",
    homeEquityOverview(6, "State Restrictions"),
  ),
  requireRule(
    "hel-tennessee",
    not(all(eq("state", "TN"), eq("termMonths", 240))),
    "Rocket Home Equity does not offer a 20-year term in Tennessee. Choose another term or product.",
    homeEquityOverview(6, "State Restrictions"),
  ),
  requireRule(
    "hel-hawaii-rate",
    any(not(eq("state", "HI")), compare("noteRatePercent", "lte", 12)),
    "Rocket Home Equity rates in Hawaii cannot exceed 12%. Select a lower rate or another product.",
    homeEquityOverview(6, "State Restrictions"),
  ),
  requireRule(
    "hel-escrow",
    eq("escrowWaived", true),
    "Rocket Home Equity requires taxes & insurance to be paid without escrow. Select an escrow waiver.",
    homeEquityOverview(18, "Escrow"),
  ),
];

/**
 * The band includes 580 and ends before 620, so 619 is inside and 620 is not. Rules that start
 * with `not(lowFico)` therefore pass for scores below 580 and for other score models; they set no
 * minimum score themselves.
 */
const lowFico = all(
  eq("creditScoreModel", "fico"),
  compare("qualifyingCreditScore", "gte", 580),
  compare("qualifyingCreditScore", "lt", 620),
);

/**
 * Passes outside the band, for transactions other than cash-out and streamline, or when the
 * investor already services the loan. At score 600 a cash-out must satisfy both this rule and the
 * next one.
 */
const fhaLowFicoServicing = requireRule(
  "fha-low-fico-servicing",
  any(
    not(lowFico),
    not(any(cashOut, oneOf("productProgram", ["fhaStreamline", "fhaCreditQualifyingStreamline"]))),
    eq("currentServicerNmlsId", "3030"),
  ),
  "Rocket requires existing Rocket servicing for FHA streamline or cash-out loans with FICO 580–619. Verify the current servicer or choose another product.",
  ficoBandGuide(2, "Transaction Eligibility — FHA"),
);

/**
 * Both parts are needed: at score 600, a debt consolidation with $600 cash back fails on the
 * amount, and $400 for another purpose fails on the purpose.
 */
const fhaLowFicoCashout = requireRule(
  "fha-low-fico-cashout",
  any(not(all(lowFico, cashOut)), all(eq("cashOutPurpose", "debtConsolidation"), compare("cashOutAmount", "lte", 500))),
  "Rocket FHA cash-out with FICO 580–619 is limited to debt consolidation & $500 incidental cash back. Revise the cash-out request.",
  ficoBandGuide(2, "Transaction Eligibility — FHA"),
);

/**
 * FHA and VA share the DTI limit and the jumbo exclusion, but the guide treats them on pages 1 and
 * 3. The jumbo rule is added only for high-balance products, so its condition need not look at the
 * balance; servicing and cash-out rules are for FHA alone.
 */
export function governmentRules(provider: "fha" | "va", highBalance: boolean | undefined): EligibilityRule[] {
  const source = ficoBandGuide(provider === "fha" ? 1 : 3, "FHA & VA FICO 580–619");
  const rules = [
    requireRule(
      "government-low-fico-dti",
      any(not(lowFico), compare("dtiPercent", "lte", 45)),
      "Rocket FHA & VA loans with FICO 580–619 require DTI of 45% or less. Reduce debt or the loan amount.",
      source,
    ),
    highBalance &&
      requireRule(
        "government-low-fico-jumbo",
        not(lowFico),
        "Rocket does not offer FHA or VA jumbo loans with FICO 580–619. Improve the score or choose another product.",
        source,
      ),
    provider === "fha" && fhaLowFicoServicing,
    provider === "fha" && fhaLowFicoCashout,
  ];
  // Drops the false or undefined that `&&` leaves for a rule that does not apply, so callers get
  // rules only.
  return rules.filter((rule) => !!rule);
}

/**
 * Attached to products that serve `vaIrrrl`; the credit qualifying variant does not receive it,
 * which is why the message can point there.
 */
const irrrlWestVirginia = requireRule(
  "va-irrrl-wv",
  not(eq("state", "WV")),
  "Rocket requires a Credit Qualifying VA IRRRL in West Virginia. Select that product.",
  pdf("va-irrrl-2022-08-08", 1, "Client Eligibility"),
);

const creditQualifyingIrrrlOccupancy = requireRule(
  "va-cq-irrrl-occupancy",
  eq("occupancy", "primary"),
  "Rocket Credit Qualifying VA IRRRL requires a primary residence. Select a product that supports this occupancy.",
  pdf("va-irrrl-2022-08-08", 6, "Occupancy"),
);

/**
 * A function because conventional and VA loans share limit and id but are cited from pages 3 and
 * 21. A loan that keeps its escrow passes at whatever LTV.
 */
const escrowLtv = (page: number) =>
  requireRule(
    "escrow-ltv",
    any(eq("escrowWaived", false), compare("ltvPercent", "lte", 95)),
    "Rocket escrow waivers require LTV of 95% or less. Retain escrow or reduce the loan amount.",
    pdf("escrow-2024-08-16", page, "LTV"),
  );

/**
 * Names the score model as well as the score, so a waiver with a score from another model fails
 * however high it is. This is the reverse of `lowFico`, where another model avoids the
 * restriction.
 */
const vaEscrowFico = requireRule(
  "va-escrow-fico",
  any(eq("escrowWaived", false), all(eq("creditScoreModel", "fico"), compare("qualifyingCreditScore", "gte", 620))),
  "Rocket VA escrow waivers require at least 620 FICO. Retain escrow or improve the score.",
  pdf("escrow-2024-08-16", 21, "FICO Score"),
);

/** Non-agency and second-lien loans have one set each, which all products of the group share. */
const GROUP_RULES: ReadonlyMap<string, readonly EligibilityRule[]> = new Map([
  ["DSCR", dscrRules],
  ["Non-QM", nonQmRules],
  ["Home Equity", homeEquityRules],
]);

/**
 * A standard VA product without high balance gets three rules: low-score DTI, escrow LTV and
 * escrow score. High balance adds the jumbo exclusion, and `vaIrrrl` among its programs adds the
 * West Virginia rule. A product that matches nothing gets an empty list.
 */
export function rocketGuidelineRules(spec: RocketProductSpec): readonly EligibilityRule[] {
  const { group, programs, programProvider: provider, highBalance } = spec;
  const shared = GROUP_RULES.get(group);
  // Returns before the provider is looked at, so a shared set is never mixed with the rules below.
  // Each product of the group receives the same array, which must not be changed in place.
  if (shared) return shared;
  const rules = [
    ...(provider === "fha" || provider === "va" ? governmentRules(provider, highBalance) : []),
    programs.includes("vaIrrrl") && irrrlWestVirginia,
    programs.includes("vaCreditQualifyingIrrrl") && creditQualifyingIrrrlOccupancy,
    provider === "conventional" && escrowLtv(3),
    provider === "va" && escrowLtv(21),
    provider === "va" && vaEscrowFico,
  ];
  return rules.filter((rule) => !!rule);
}
