import { isSupplementalPricingField, PRICING_FIELDS, vPricingInputs } from "@velto/definitions/pricing-inputs";
import { applySupplementalPricingAnswer, catalogInputField } from "@velto/loan/scenarios/pricing-answers";
import type { InternalProductRate } from "@velto/pricing/internal-products";
import type { DebtBasis } from "@velto/loan/scenarios/types";
import { marketOf, priceProduct } from "@velto/pricing/price-products";
import { productOptions } from "@velto/pricing/product-options";
import { attempt, pricingFacts } from "@velto/pricing/pricing-facts";
import { accepts } from "@velto/utils/check";
import { type GenericValidator, type Infer, v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { hasRight } from "./lib/caller";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";
import { byCaller, recordChanges } from "./lib/loan/activity";
import { loanByKey } from "./lib/loan/loanAccess";
import { peopleOf } from "./lib/loan/loanPeople";
import { keepsFees } from "./lib/loan/loanCopies";
import { activeScenarioOf, scenarioById } from "./lib/loan/scenarioAccess";
import { checkTerms, noteTerms, wholeCents } from "./lib/loan/scenarioChanges";
import { keepOffer } from "./lib/pricing/chosenOffer";
import { type CreditScoreModel, latestReportsOf } from "./lib/pricing/creditScores";
import { pricingPeriodOf, pricingRequest, scenarioMarket } from "./lib/pricing/scenarioPricing";
import { scenarioSource } from "./lib/pricing/scenarioSource";
import { productsOnShelf, shelfProduct } from "./lib/pricing/shelf";
import { recordName } from "./lib/loan/recordName";
import { mergeChange, vSeen } from "./lib/mergeChange";
import { ownRow, without } from "./lib/rows";
import { vPricingAnswer } from "./schema/loans";
import { vCents } from "./schema/shared";

/** Null stands for a figure that is unknown, or can't be worked out yet. */
interface ScenarioSummary extends DebtBasis {
  loanId: Id<"newLoans">;
  scenarioId: Id<"loanScenarios"> | null;
  activeGse: "du" | "lpa" | null;
  creditModel: CreditScoreModel | null;
  creditScore: number | null;
  /** A member has set the score by hand. */
  isSimulatedCredit: boolean;
  /** First names of the borrowers whose score isn't known, beside others whose is. */
  withoutScore: string[];
  ltvPercent: number | null;
  dtiPercent: number | null;
  dscr: number | null;
  ratePercent: number | null;
  /** Dollars. */
  monthlyPayment: number | null;
  productName: string | null;
  usesDscr: boolean;
}

/** One line about the loan's active scenario. */
export const summary = memberQuery({
  right: "staff",
  args: { loanKey: v.string() },
  handler: async (ctx, { loanKey }): Promise<ScenarioSummary> => {
    const loan = await loanByKey(ctx, loanKey);
    const scenario = await activeScenarioOf(ctx, loan);
    if (!scenario) return { ...NOTHING_KNOWN, loanId: loan._id, scenarioId: null };
    const [source, withoutScore] = await Promise.all([
      scenarioSource(ctx, loan, scenario),
      borrowersWithoutScore(ctx, loan._id),
    ]);
    const ratePercent = scenario.rate?.noteRatePercent ?? null;
    const figures = attempt(() => {
      const { facts, paymentAtRate, shownLtvPercent } = pricingFacts(source);
      return {
        ...facts,
        ltvPercent: shownLtvPercent,
        payment: ratePercent === null ? undefined : paymentAtRate(ratePercent),
      };
    });
    const { ltvPercent, dtiPercent, dscr, payment } = "result" in figures ? figures.result : {};
    const { activeGse, incomeMethod, creditScore } = scenario.qualification ?? {};
    return {
      loanId: loan._id,
      scenarioId: scenario._id,
      activeGse: activeGse ?? null,
      creditModel: source.creditModel,
      creditScore: source.qualifyingCreditScore ?? null,
      isSimulatedCredit: creditScore !== undefined,
      withoutScore: creditScore === undefined && source.qualifyingCreditScore !== undefined ? withoutScore : [],
      ltvPercent: ltvPercent ?? null,
      dtiPercent: dtiPercent ?? null,
      dscr: dscr ?? null,
      ratePercent,
      monthlyPayment: payment?.total ?? null,
      productName: source.product?.name ?? null,
      usesDscr: incomeMethod !== undefined,
      monthlyIncomeAmountCents: source.monthlyIncomeAmountCents,
      monthlyLiabilityAmountCents: source.monthlyLiabilityAmountCents,
      subjectRentAmountCents: source.subjectRentAmountCents,
      subjectCashFlowAmountCents: source.subjectCashFlowAmountCents,
      areHousingCostsInDebts: source.areHousingCostsInDebts,
      qualifyingMarginPercent: source.qualifyingMarginPercent,
    };
  },
});

async function borrowersWithoutScore(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<string[]> {
  const [people, reports] = await Promise.all([peopleOf(ctx, loanId), latestReportsOf(ctx, loanId)]);
  return people
    .filter(({ borrower }) => borrower)
    .flatMap(({ firstName, fullName }, index) => (reports[index] ? [] : firstName || fullName || "one borrower"));
}

const NOTHING_KNOWN = {
  activeGse: null,
  creditModel: null,
  creditScore: null,
  isSimulatedCredit: false,
  withoutScore: [],
  ltvPercent: null,
  dtiPercent: null,
  dscr: null,
  ratePercent: null,
  monthlyPayment: null,
  productName: null,
  usesDscr: false,
};

/** Today's price of the scenario's own product, and the facts on which it rests. */
export const get = memberQuery({
  right: "staff",
  args: { scenarioId: v.string() },
  handler: async (ctx, { scenarioId }) => {
    const { scenario, loan } = await scenarioById(ctx, scenarioId);
    const source = await scenarioSource(ctx, loan, scenario);
    const market = await scenarioMarket(ctx, source);
    const saved = scenario.rate?.noteRatePercent;
    const kept =
      keepsFees(loan) && scenario.pricing?.offer?.ratePercent === saved ? scenario.pricing?.offer : undefined;
    const offer = kept ?? market.rates.find(({ ratePercent }) => ratePercent === saved);
    const shown = (rate: InternalProductRate): InternalProductRate =>
      hasRight(ctx.caller, "manage") ? rate : without(rate, "compensation");
    return {
      answers: scenario.pricingAnswers ?? {},
      sourceFacts: source.sourceFacts ?? {},
      creditModel: source.creditModel,
      pricingPeriodDays: pricingPeriodOf(scenario),
      market: { ...market, rates: market.rates.map(shown) },
      workingOffer: offer ? shown(offer) : null,
    };
  },
});

export const products = memberQuery({
  right: "staff",
  args: { scenarioId: v.string() },
  handler: async (ctx, { scenarioId }) => {
    const { scenario, loan } = await scenarioById(ctx, scenarioId);
    const [source, onShelf] = await Promise.all([
      scenarioSource(ctx, loan, scenario),
      productsOnShelf(ctx, loan.orgId),
    ]);
    return productOptions(await pricingRequest(ctx, source, onShelf), onShelf);
  },
});

/** The price of any product for this scenario, with the borrower's monthly payment. */
export const quote = memberQuery({
  right: "staff",
  args: { scenarioId: v.string(), productId: v.string() },
  handler: async (ctx, { scenarioId, productId }) => {
    const { scenario, loan } = await scenarioById(ctx, scenarioId);
    const product = shelfProduct(await ownRow(ctx, "internalProducts", productId));
    const request = await pricingRequest(ctx, await scenarioSource(ctx, loan, scenario), [product]);
    const priced = priceProduct(request, product);
    const { productName, unavailableReasons = [] } = marketOf(priced);
    return {
      productName,
      // "FHA 30 Year" may be lent for 20 years too.
      termMonths: priced.inputs?.termMonths,
      missing: priced.openFacts.map((fact) => PRICING_FIELDS[fact].label),
      reasons: unavailableReasons,
      rates: priced.rates.map(({ ratePercent, costPoints, costAmount }) => ({
        ...{ ratePercent, costPoints, costAmount },
        monthlyPayment: priced.paymentAt?.(ratePercent) ?? null,
      })),
    };
  },
});

const LONGEST_PERIOD_DAYS = 365;

const vPricing = {
  collectedPointsPercent: v.optional(v.union(v.number(), v.null())),
  lenderCreditAmountCents: v.optional(v.union(vCents, v.null())),
  pricingPeriodDays: v.optional(v.union(v.number(), v.null())),
} satisfies { [Field in keyof NonNullable<Doc<"loanScenarios">["pricing"]>]: GenericValidator };

export const update = memberMutation({
  right: "staff",
  args: {
    scenarioId: v.string(),
    update: v.object({ ...vPricing, noteRatePercent: v.optional(v.union(v.number(), v.null())) }),
    seen: v.optional(vSeen),
  },
  handler: async (ctx, { scenarioId, update, seen }) => {
    const { scenario, loan } = await scenarioById(ctx, scenarioId);
    const stored = { ...scenario.pricing, noteRatePercent: scenario.rate?.noteRatePercent };
    const { noteRatePercent, ...given } = mergeChange(stored, update, seen, {
      of: recordName(loan),
      together: ["noteRatePercent", "collectedPointsPercent"],
    });
    const { collectedPointsPercent: points, lenderCreditAmountCents: credit, pricingPeriodDays: days } = given;
    if (typeof points === "number" && !(points >= 0 && points <= 100)) fail("Enter points between 0 and 100.");
    if (typeof credit === "number") wholeCents(credit);
    if (typeof days === "number" && !(Number.isInteger(days) && days >= 1 && days <= LONGEST_PERIOD_DAYS))
      fail("Choose a pricing period of 1 to 365 days.");
    const changed = Object.entries(given).filter(([, value]) => value !== undefined);
    const next = {
      ...(changed.length > 0 && {
        pricing: {
          ...scenario.pricing,
          ...Object.fromEntries(changed.map(([key, value]) => [key, value ?? undefined])),
          ...(points !== undefined && { arePointsTyped: true }),
        },
      }),
      ...(noteRatePercent !== undefined && {
        rate: { kind: "fixed" as const, ...scenario.rate, noteRatePercent: noteRatePercent ?? undefined },
      }),
    };
    checkTerms({ ...scenario, ...next });
    await ctx.db.patch(scenario._id, { ...next, updatedAt: Date.now() });
    if (next.rate) await keepOffer(ctx, loan, scenario._id, { hasPoints: typeof points === "number" });
    await noteTerms(ctx, loan, scenario, next);
  },
});

/** Answers a pricing question that has no field of its own on the loan; null takes the answer back. */
export const answer = memberMutation({
  right: "staff",
  args: { scenarioId: v.string(), key: v.string(), value: v.union(vPricingAnswer, v.null()), seen: v.optional(vSeen) },
  handler: async (ctx, { scenarioId, key, value: given, seen }) => {
    const { scenario, loan } = await scenarioById(ctx, scenarioId);
    if (!isAnswer(key, given)) fail("Choose one of the answers to this question.");
    const tell = () => ({ name: "This answer", value: null });
    const known = { value: scenario.pricingAnswers?.[key] ?? null };
    const { value } = mergeChange(known, { value: given }, seen, { of: recordName(loan), tell });
    const pricingAnswers = applySupplementalPricingAnswer(scenario.pricingAnswers ?? {}, key, value);
    await ctx.db.patch(scenario._id, { pricingAnswers, updatedAt: Date.now() });
    const told = (answers: typeof pricingAnswers | undefined) => {
      const given = answers?.[key]?.value;
      return typeof given === "boolean" ? (given ? "Yes" : "No") : given;
    };
    await recordChanges(ctx, {
      loan,
      actor: byCaller(ctx),
      actionText: "answered a question about the product",
      record: `answer ${scenario._id}`,
      changes: [
        { path: [catalogInputField(key) ?? key], before: told(scenario.pricingAnswers), after: told(pricingAnswers) },
      ],
    });
  },
});

const ANSWER_TYPES = { number: "number", boolean: "boolean", string: "enum" } as const;
const LONGEST_ANSWER = 200;

/** All answers are read together: one that doesn't fit its question would leave the scenario without any price. */
function isAnswer(key: string, answered: Infer<typeof vPricingAnswer> | null): boolean {
  const field = catalogInputField(key);
  if (!field || !isSupplementalPricingField(field)) return false;
  if (answered === null) return true;
  const { type, value } = answered;
  if (type !== ANSWER_TYPES[typeof value as keyof typeof ANSWER_TYPES]) return false;
  if (typeof value === "number" && !(Number.isFinite(value) && value >= 0)) return false;
  if (typeof value === "string" && value.length > LONGEST_ANSWER) return false;
  return accepts(vPricingInputs, { [field]: value });
}
