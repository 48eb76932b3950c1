/*
 * Turns one product spec into the list of requirements that a loan must meet under the investor's
 * written guidelines. uwmGuidelineRules is the way in: it adds a unit rule and then picks the
 * conventional, government or USDA list by provider. Each list is made of id, condition and
 * message, and gets a single source that cites the matrix it came from. Spec fields such as elite
 * are settled while the list is built, whereas loan facts stay inside the conditions as data to be
 * evaluated later. The conditions declared at the top are shared by all three lists, so a change
 * to one reaches several programs.
 */
import { documents } from "./documents";
import type { Condition, EligibilityRule, GuidelineSource } from "../../types";
import type { UwmProductSpec } from "./uwm-specs";
import { all, any, between, compare, eq, not, oneOf } from "../../utils/bindings";

type Spec = Pick<UwmProductSpec, "provider" | "rateType" | "elite" | "highBalance">;

/** A range of cells when the document is a workbook, else a section of its first page. */
export function uwmGuidelineSource(id: string, section: string): GuidelineSource {
  const document = documents.find((entry) => entry.id === id);
  // A mistyped id fails while the rules are built, so no rule can cite a document that isn't in
  // the list.
  if (!document) throw new Error(`Unknown UWM guideline ${id}.`);
  const { fileName, sheets } = document;
  // Only the first sheet is ever cited, so a range has to refer to that one.
  const sheet = sheets?.[0];
  return sheet ? { fileName, sheet, range: section } : { documentId: id, fileName, page: 1, section };
}

/**
 * The prefix keeps these ids apart from the ones that uwmRule makes. An id such as "leverage"
 * occurs in both the conventional and the government list, so it is unique within one product
 * only.
 */
export const rule = (id: string, condition: Condition, message: string, source: GuidelineSource): EligibilityRule => ({
  id: `uwm-guideline:${id}`,
  effect: "require",
  condition,
  message,
  source,
});

/**
 * Holds whenever the first condition is false, so a rule built with it restricts only the loans it
 * is about: a manufactured-home rule passes for every other property type.
 */
const implies = (when: Condition, then: Condition) => any(not(when), then);
const always: Condition = { constant: true };

const purchase = eq("loanPurpose", "purchase");
const refinance = eq("loanPurpose", "refi");
const cashOut = eq("loanPurpose", "refiCashOut");
const primary = eq("occupancy", "primary");
const secondary = eq("occupancy", "secondary");
const investment = eq("occupancy", "investment");
const manufactured = eq("propertyType", "manufactured");
const singleUnit = eq("numberOfUnits", 1);
const multiUnit = between("numberOfUnits", 2, 4);
const du = eq("aus", "du");
const lpa = eq("aus", "lpa");
const fixedRate = eq("rateType", "fixed");
const boughtDown = not(eq("temporaryBuydown", "none"));
/**
 * FHA and VA programs share one set because government() serves both. The program rule in
 * uwm-products keeps a VA program from matching an FHA product.
 */
const streamlined = oneOf("productProgram", [
  "fhaStreamline",
  "fhaCreditQualifyingStreamline",
  "vaIrrrl",
  "vaCreditQualifyingIrrrl",
]);
/**
 * The limit itself still passes: maximum(80) accepts 80 and refuses 80.01.
 */
const maximum = (percent: number) => compare("maximumLtvPercent", "lte", percent);

export function uwmGuidelineRules(spec: Spec): EligibilityRule[] {
  return [
    rule(
      "units",
      between("numberOfUnits", 1, 4),
      "Select a property with 1–4 units.",
      uwmGuidelineSource("uwm-012", "Property Types"),
    ),
    ...programRules(spec),
  ];
}

/**
 * A further provider needs its own branch here, because whatever is neither conventional nor USDA
 * goes to government(), which treats everything but FHA as VA.
 */
function programRules(spec: Spec): EligibilityRule[] {
  if (spec.provider === "conventional") return conventional(spec);
  return spec.provider === "usda" ? usda(spec) : government(spec);
}

function conventionalSource({ rateType, elite }: Spec): GuidelineSource {
  // The rate type is tested first, so elite and other ARMs cite the same range; only fixed-rate
  // products are split by elite.
  if (rateType === "arm") return uwmGuidelineSource("uwm-008", "B4:K28");
  return uwmGuidelineSource(elite ? "uwm-011" : "uwm-012", "Purchase & Refinance / Basic Product Parameters");
}

/** The matrix of purpose, occupancy and property; a combination without a branch isn't offered at any leverage. */
function conventionalLeverage({ elite, rateType, highBalance }: Spec): Condition {
  // Elite products and ARMs share the lower caps for primary homes and investments, but the
  // manufactured-home caps below look at elite alone.
  const reduced = elite || rateType === "arm";
  const investmentMaximum = maximum(reduced ? 80 : 85);
  // One matching branch is enough, so a branch added with a higher cap loosens the matrix even if
  // a stricter one stays. A fixed-rate purchase of a primary home that isn't manufactured may
  // reach 97%, or 95% if elite or high balance. An investment refinance of one unit stops at 75%
  // with DU but at 85% with LPA, or 80% where reduced. With neither of the two, that refinance
  // matches nothing and is refused.
  return any(
    all(not(cashOut), primary, not(manufactured), maximum(reduced || highBalance ? 95 : 97)),
    all(not(cashOut), primary, manufactured, singleUnit, maximum(elite ? 80 : 95)),
    all(not(cashOut), secondary, singleUnit, not(manufactured), maximum(90)),
    all(
      not(cashOut),
      secondary,
      singleUnit,
      manufactured,
      any(all(du, maximum(elite ? 80 : 90)), all(lpa, maximum(elite ? 80 : 85))),
    ),
    all(
      not(cashOut),
      investment,
      singleUnit,
      any(all(purchase, investmentMaximum), all(refinance, du, maximum(75)), all(refinance, lpa, investmentMaximum)),
    ),
    all(not(cashOut), investment, multiUnit, maximum(75)),
    all(cashOut, primary, singleUnit, not(manufactured), maximum(80)),
    all(cashOut, primary, singleUnit, manufactured, maximum(65)),
    all(cashOut, primary, multiUnit, maximum(75)),
    all(cashOut, secondary, singleUnit, maximum(75)),
    all(cashOut, investment, singleUnit, maximum(75)),
    all(cashOut, investment, multiUnit, maximum(70)),
  );
}

export function conventional(spec: Spec): EligibilityRule[] {
  const { elite } = spec;
  const source = conventionalSource(spec);
  // Each entry is a requirement of its own, so the later ones narrow what "leverage" lets through.
  // An elite purchase of a 2-unit primary home at 90% fits the matrix, whose cap is 95, but fails
  // the 85% limit of the next rule. In the same way, 97% passes the matrix for a standard fixed
  // loan, and "high-ltv" then asks for DU, one unit and a first-time buyer or an existing Fannie
  // Mae loan.
  const rules: [id: string, condition: Condition, message: string][] = [
    [
      "leverage",
      conventionalLeverage(spec),
      "Reduce leverage or select a product for this occupancy, purpose & unit count.",
    ],
    [
      "elite-subordinate-leverage",
      implies(all(not(cashOut), primary, eq("numberOfUnits", 2)), maximum(elite ? 85 : 95)),
      "Reduce combined leverage for this 2-unit loan.",
    ],
    [
      "elite-multi-leverage",
      implies(all(not(cashOut), primary, compare("numberOfUnits", "gte", 3)), maximum(elite ? 80 : 95)),
      "Reduce combined leverage for this multi-unit loan.",
    ],
    [
      "high-ltv",
      implies(
        compare("maximumLtvPercent", "gt", 95),
        all(
          du,
          singleUnit,
          primary,
          any(all(purchase, eq("firstTimeBuyer", true)), all(refinance, eq("existingAgencyLoan", "fannie"))),
        ),
      ),
      "Above 95% leverage, verify DU eligibility and first-time buyer or existing Fannie Mae loan requirements.",
    ],
    [
      "manufactured",
      implies(
        manufactured,
        all(
          fixedRate,
          singleUnit,
          not(investment),
          eq("lenderPaidMi", false),
          eq("subordinateFinancing", false),
          implies(cashOut, all(primary, any(du, compare("termMonths", "lte", 240)))),
        ),
      ),
      "Use an eligible fixed-rate, 1-unit manufactured-home program with borrower-paid monthly MI.",
    ],
    [
      "property",
      not(oneOf("propertyType", ["condotel", "cooperative"])),
      "Select a supported property type; cooperative location eligibility requires separate verification.",
    ],
    ["warrantable", eq("nonWarrantableCondo", false), "Select the non-warrantable condo program for this property."],
    [
      "texas-a6",
      eq("texas50a6", false),
      "The supplied matrices exclude Texas 50(a)(6). Confirm a current eligible program before quoting it.",
    ],
    [
      "buydown",
      implies(boughtDown, all(not(investment), any(purchase, all(refinance, du, fixedRate, { constant: !elite })))),
      "Choose an eligible purchase or DU fixed-rate refinance for a lender-paid temporary buydown.",
    ],
  ];
  // All rules of the list cite the same source; one taken from another document would need its own
  // source in the tuple.
  return rules.map(([id, condition, message]) => rule(id, condition, message, source));
}

function governmentSource({ provider, rateType, elite }: Spec): GuidelineSource {
  const fha = provider === "fha";
  if (rateType === "arm") {
    // The elite id stands first in each pair. Swapping them would raise no error, only cite the
    // other matrix.
    const [eliteId, id] = fha ? ["uwm-024", "uwm-022"] : ["uwm-095", "uwm-093"];
    return uwmGuidelineSource(elite ? eliteId : id, "Purchase & Refinance / Product Parameters");
  }
  const [eliteId, id, range] = fha ? ["uwm-027", "uwm-028", "B6:J27"] : ["uwm-097", "uwm-098", "B4:I22"];
  return uwmGuidelineSource(elite ? eliteId : id, range);
}

/**
 * The three purposes exclude each other, so just one cap applies: 97% is too much for a purchase
 * but passes for a rate/term refinance.
 */
const fhaLeverage = any(all(purchase, maximum(96.5)), all(refinance, maximum(97.75)), all(cashOut, maximum(80)));

/**
 * Applies to both kinds of refinance, and only above 90%, so a loan at exactly 90% may have any
 * term. At 92%, 180 months fails and 240 passes, unless the balance is high, which takes exactly
 * 360.
 */
const vaCashOutTerm = implies(
  all(not(streamlined), not(purchase), compare("ltvPercent", "gt", 90)),
  all(compare("termMonths", "gt", 180), implies(eq("highBalance", true), eq("termMonths", 360))),
);

/** One list for both agencies: rules that only the other one has always hold. */
export function government(spec: Spec): EligibilityRule[] {
  const fha = spec.provider === "fha";
  const source = governmentSource(spec);
  // Streamlined programs skip the occupancy and leverage limits, and "streamline-purpose" keeps
  // that exemption to rate/term refinances. An IRRRL on an investment property therefore passes
  // "occupancy", but the same program on a cash-out fails.
  const rules: [id: string, condition: Condition, message: string][] = [
    ["occupancy", any(streamlined, primary), "Select a primary residence or an eligible streamline/IRRRL program."],
    [
      "streamline-purpose",
      implies(streamlined, refinance),
      "Streamline & IRRRL programs require a rate/term refinance.",
    ],
    [
      "leverage",
      any(streamlined, fha ? fhaLeverage : maximum(100)),
      "Reduce leverage to the program's purpose-specific limit.",
    ],
    [
      "va-cashout-term",
      fha ? always : vaCashOutTerm,
      "VA cash-out above 90% needs a term over 15 years; jumbo requires 30 years.",
    ],
    [
      "va-amount",
      fha ? always : compare("loanAmount", "lte", 4_000_000),
      "Reduce the VA base loan amount to $4,000,000 or less.",
    ],
    ["escrows", fha ? eq("escrowWaived", false) : always, "FHA requires escrow accounts."],
    [
      "manufactured",
      implies(manufactured, all(singleUnit, eq("highBalance", false), eq("subordinateFinancing", false))),
      "Manufactured homes require a non-jumbo, 1-unit loan without subordinate financing.",
    ],
    [
      "buydown",
      implies(boughtDown, all(purchase, not(manufactured), not(streamlined), fixedRate)),
      "Use a fixed-rate purchase on an eligible property for a temporary buydown.",
    ],
  ];
  return rules.map(([id, condition, message]) => rule(id, condition, message, source));
}

function usda({ elite }: Spec): EligibilityRule[] {
  // For USDA, elite changes only the document cited; the conditions are the same.
  const source = uwmGuidelineSource(elite ? "uwm-089" : "uwm-090", "Eligibility / Product Parameters");
  // Cash-out needs no rule of its own: it matches neither branch of "usda-purpose". A refinance
  // passes only if the existing loan is a USDA one.
  const rules: [id: string, condition: Condition, message: string][] = [
    [
      "usda-property",
      all(primary, singleUnit, not(manufactured)),
      "USDA requires an eligible primary 1-unit property. The supplied manufactured-home rules conflict, so use another property type.",
    ],
    [
      "usda-purpose",
      any(purchase, all(refinance, eq("existingAgencyLoan", "usda"))),
      "USDA supports purchases & refinancing an existing USDA loan; cash-out is unavailable.",
    ],
    ["usda-ltv", maximum(102), "Reduce USDA leverage to 102% or less, including the guarantee fee."],
    ["usda-escrow", eq("escrowWaived", false), "USDA requires escrow accounts."],
    ["usda-buydown", eq("temporaryBuydown", "none"), "The supplied USDA matrix excludes temporary buydowns."],
  ];
  return rules.map(([id, condition, message]) => rule(id, condition, message, source));
}
