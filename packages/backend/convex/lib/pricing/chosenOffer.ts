import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { scenarioMarket } from "./scenarioPricing";
import { recordChanges } from "../loan/activity";
import { keepsFees } from "../loan/loanCopies";
import { percentOf } from "../loan/scenarioChanges";
import type { LoanChange } from "../triggers";
import { type SourceOfScenario, scenarioSource } from "./scenarioSource";
import { rowsOfLoan } from "../rows";

/** What the price of a rate depends on, as far as it changes after the rate was chosen. */
const basisOf = ({ scenario, property, qualifyingCreditScore }: SourceOfScenario): string =>
  JSON.stringify([
    qualifyingCreditScore,
    property?.estimatedValueAmountCents,
    property?.address?.stateCode,
    property?.classification,
    scenario.purchasePriceAmountCents,
    scenario.baseLoanAmountCents,
    scenario.purpose,
    scenario.proposedPropertyUsageType?.value,
    scenario.internalProductId,
    scenario.maturityTermMonths,
    scenario.pricing?.pricingPeriodDays,
    Object.entries(scenario.pricingAnswers ?? {}).toSorted(([one], [other]) => (one < other ? -1 : 1)),
  ]);

/** What the scenario's rate costs today. */
export const offerOf = async (ctx: QueryCtx, source: SourceOfScenario) => {
  const { rates } = await scenarioMarket(ctx, source);
  return rates.find(({ ratePercent }) => ratePercent === source.scenario.rate?.noteRatePercent);
};

/** Keeps with a chosen rate what it costs. Points that came with the rate go on following it. */
export async function keepOffer(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  scenarioId: Id<"loanScenarios">,
  { hasPoints }: { hasPoints: boolean },
): Promise<void> {
  const scenario = await ctx.db.get(scenarioId);
  if (!scenario) return;
  const source = await scenarioSource(ctx, loan, scenario);
  const offer = await offerOf(ctx, source);
  const { pricing } = scenario;
  if (offer ?? pricing?.offer)
    await ctx.db.patch(scenarioId, {
      pricing: { ...pricing, offer, offeredFor: offer && basisOf(source), arePointsTyped: !hasPoints },
    });
}

/** A borrower who is added or removed may bring another score. Their other details change no price. */
const changesPrice = ({ table, oldDoc, newDoc }: LoanChange["rows"][number]): boolean =>
  table === "loanPeople" ? !oldDoc || !newDoc : table !== "loanIncomes";

/** Another score, amount, product or home has another price: a quote with the points of before would be short. */
export async function updateChosenOffers(
  ctx: MutationCtx,
  { oldLoan, newLoan: loan, rows }: LoanChange,
): Promise<void> {
  if (!loan) return;
  // The price of this moment holds for the closing, whatever has changed it since the rate was chosen.
  const isLast = oldLoan !== null && !keepsFees(oldLoan) && keepsFees(loan);
  if (!isLast && (keepsFees(loan) || !rows.some(changesPrice))) return;
  const scenarios = await rowsOfLoan(ctx, "loanScenarios", loan._id);
  for (const scenario of scenarios) {
    const { pricing } = scenario;
    if (pricing?.offeredFor === undefined) continue;
    const source = await scenarioSource(ctx, loan, scenario);
    const offeredFor = basisOf(source);
    if (!isLast && pricing.offer && offeredFor === pricing.offeredFor) continue;
    const offer = await offerOf(ctx, source);
    if (!offer && (isLast || !pricing.offer)) continue;
    if (isLast && offeredFor === pricing.offeredFor) {
      await ctx.db.patch(scenario._id, { pricing: { ...pricing, offer } });
      continue;
    }
    const points = offer && !pricing.arePointsTyped && { collectedPointsPercent: Math.max(0, offer.costPoints) };
    await ctx.db.patch(scenario._id, { pricing: { ...pricing, ...points, offer, offeredFor } });
    if (points)
      await recordChanges(ctx, {
        loan,
        actor: { kind: "system", label: "Velto" },
        actionText: scenario.name ? `followed the price of ${scenario.name}` : "followed the price of the rate",
        record: `points ${scenario._id}`,
        changes: [
          {
            path: ["Collected Points"],
            before: percentOf(pricing.collectedPointsPercent),
            after: percentOf(points.collectedPointsPercent),
          },
        ],
      });
  }
}
