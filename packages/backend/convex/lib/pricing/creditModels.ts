import { CREDIT_SCORE_MODEL_LABELS, CREDIT_SCORE_MODELS } from "@velto/definitions/loan-definitions";
import type { InternalProductRate } from "@velto/pricing/internal-products";
import { priceProduct } from "@velto/pricing/price-products";
import { roundToCent } from "@velto/utils/money";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { creditModelFact, type CreditScoreModel, qualifyingScore, restsOn } from "./creditScores";
import { pricingRequest } from "./scenarioPricing";
import type { SourceOfScenario } from "./scenarioSource";
import { shelfProduct } from "./shelf";

interface CreditModelOption {
  model: CreditScoreModel;
  label: string;
  score: number;
  /** Null when the loan has no price with this score. */
  points: number | null;
}

/** The score models that a loan's credit supports, and which of them makes it cheaper. */
export interface CreditModels {
  scenarioId: Id<"loanScenarios">;
  options: CreditModelOption[];
  recommendedModel: CreditScoreModel | null;
  /** Dollars. */
  savings: number | null;
  selection: Pick<Selection, "model" | "pricingCompared" | "score" | "source"> | null;
  /** The choice rests on reports that still count, and the product is sold with it. */
  selectionValid: boolean;
}
type Selection = NonNullable<NonNullable<Doc<"loanScenarios">["qualification"]>["creditModelSelection"]>;

/**
 * Nothing without a current report for every borrower, unless a chosen model rests on credit that no longer counts.
 * `reports` has null for somebody without one.
 */
export async function creditModelsOf(
  ctx: QueryCtx,
  source: SourceOfScenario,
  reports: readonly (Doc<"creditRequests"> | null)[],
): Promise<CreditModels | null> {
  const { scenario } = source;
  const scores = CREDIT_SCORE_MODELS.flatMap((model) => {
    const score = qualifyingScore(reports, model);
    return score === undefined ? [] : [{ model, score }];
  });
  const { creditModelSelection: known, creditScore: byHand } = scenario.qualification ?? {};
  if (scores.length === 0 && !known) return null;
  const priceWith = await pricer(ctx, source);
  const priced = scores.map(({ model, score }) => {
    const credit = { qualifyingCreditScore: score, creditScoreModel: creditModelFact(model) };
    return { model, score, ...priceWith(credit) };
  });
  const [cheapest] = priced
    .filter(({ price }) => price !== undefined)
    // The own model first: another one of the same price is no reason to change.
    .toSorted(
      (a, b) =>
        a.price!.costPoints - b.price!.costPoints ||
        Number(b.model === known?.model) - Number(a.model === known?.model),
    );
  // Some investors ask for FICO.
  const isRefused = priced.some(({ model, isEligible }) => model === known?.model && !isEligible);
  const taken = isRefused ? priced.find(({ isEligible }) => isEligible) : undefined;
  const today = priceWith({}).price?.costAmount;
  const savings = today === undefined ? 0 : roundToCent(today - (cheapest?.price?.costAmount ?? today));
  return {
    scenarioId: scenario._id,
    options: priced.map(({ model, score, price }) => ({
      model,
      label: CREDIT_SCORE_MODEL_LABELS[model],
      score,
      points: price?.costPoints ?? null,
    })),
    recommendedModel: cheapest?.model ?? taken?.model ?? null,
    savings: savings > 0 ? savings : null,
    selection: known
      ? { model: known.model, pricingCompared: known.pricingCompared, score: known.score, source: known.source }
      : null,
    selectionValid:
      !known ||
      byHand !== undefined ||
      (!taken && scores.some(({ model }) => model === known.model) && restsOn(known, reports)),
  };
}

type Credit = Pick<SourceOfScenario, "qualifyingCreditScore" | "creditScoreModel">;

/** Whether the product is sold with another score, and what the saved rate costs: same product, term and lock period. */
async function pricer(
  ctx: QueryCtx,
  source: SourceOfScenario,
): Promise<(credit: Credit) => { isEligible: boolean; price: InternalProductRate | undefined }> {
  const { rate, qualification } = source.scenario;
  const saved = rate?.noteRatePercent;
  if (!source.product || (saved === undefined && !qualification?.creditModelSelection))
    return () => ({ isEligible: true, price: undefined });
  const product = shelfProduct(source.product);
  const request = await pricingRequest(ctx, source, [product]);
  return (credit) => {
    const { isEligible, rates } = priceProduct({ ...request, source: { ...request.source, ...credit } }, product);
    return { isEligible, price: rates.find(({ ratePercent }) => ratePercent === saved) };
  };
}
