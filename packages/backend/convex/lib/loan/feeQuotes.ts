import { loanFeeInputsKey } from "@velto/loan/fees/inputs-key";
import { stateNames } from "@velto/definitions/us-states";
import { zipCode5 } from "@velto/utils/zip-code";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { FeeRequest } from "../../partners/lodestar";
import { connectionOfKind } from "../connections/connections";
import { paymentSource } from "../pricing/scenarioSource";
import type { LoanChange } from "../triggers";
import { keepsFees } from "./loanCopies";
import { propertyFacts } from "./properties";
import { rowsOfLoan, without } from "../rows";

// Title fees, recording fees and transfer taxes are quoted for the place and the amounts, anew whenever these change.

type Scenario = Doc<"loanScenarios">;
type Property = Doc<"loanProperties">;

/** Amounts and addresses are stored while they are typed, and each quote costs money. */
const SETTLED_AFTER = 3000;

export async function feeLogin(ctx: QueryCtx, orgId: Id<"organizations">) {
  const connection = await connectionOfKind(ctx, orgId, "lodestar");
  const config = connection?.status === "healthy" ? connection.config : undefined;
  return config?.category === "feesAndTaxes" ? config : undefined;
}

/**
 * What a quote is asked for, or nothing while any of it is missing. The county records and taxes the mortgage with what is
 * financed on top, and the lender is insured for all of it.
 */
export async function feeRequest(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  stored: Scenario,
  property: Property | null,
): Promise<FeeRequest | undefined> {
  const { scenario } = await paymentSource(ctx, loan, stored, property);
  const loanAmountCents = scenario.noteAmountCents;
  const purpose = scenario.purpose?.kind;
  if (!property || !loanAmountCents || (purpose !== "purchase" && purpose !== "refinance")) return undefined;
  const { streetAddress, city, state, zip, county = "" } = property;
  if (!Object.hasOwn(stateNames, state) || !county || !zipCode5(zip)) return undefined;
  const place = { streetAddress, city, state, zip, county };
  if (purpose === "refinance") return { purpose, loanAmountCents, ...place };
  const price = scenario.purchasePriceAmountCents ?? propertyFacts(property).purchasePriceAmountCents;
  return price ? { purpose, loanAmountCents, purchasePriceAmountCents: price, ...place } : undefined;
}

export const subjectOf = async (ctx: QueryCtx, { subjectPropertyId }: Doc<"newLoans">): Promise<Property | null> =>
  subjectPropertyId ? ctx.db.get(subjectPropertyId) : null;

/** Whether taxes and title fees of the scenario are quoted, as soon as the service has answered. */
export const isQuoted = async (ctx: QueryCtx, loan: Doc<"newLoans">, scenario: Scenario): Promise<boolean> =>
  (await feeLogin(ctx, loan.orgId)) !== undefined &&
  (await feeRequest(ctx, loan, scenario, await subjectOf(ctx, loan))) !== undefined;

async function quotesForLoan(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Doc<"loanFees">[]> {
  const fees = await ctx.db
    .query("loanFees")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .collect();
  return fees.filter(({ askedFor }) => askedFor !== undefined);
}

export const quotesOf = async (ctx: QueryCtx, { _id, loanId }: Scenario): Promise<Doc<"loanFees">[]> =>
  (await quotesForLoan(ctx, loanId)).filter(({ scenarioId }) => scenarioId === _id);

export const dropQuotes = async (ctx: MutationCtx, quotes: readonly Doc<"loanFees">[]): Promise<void> => {
  for (const { _id } of quotes) await ctx.db.delete(_id);
};

export const isAnswered = (quotes: readonly Doc<"loanFees">[], askedFor: string | undefined): boolean =>
  quotes.length > 0 && quotes.every((quote) => quote.askedFor === askedFor);

/** Whether quotes for one hold for the other, as far as the loan's own row goes. */
const sharesQuotes = (loan: Doc<"newLoans">, before: Doc<"newLoans"> | null): boolean =>
  (loan.stage === "lead") === (before?.stage === "lead") &&
  loan.subjectPropertyId === before?.subjectPropertyId &&
  loan.anticipatedClosingDate === before?.anticipatedClosingDate &&
  loan.timezone === before?.timezone;

/** Of its terms and homes, or of an income that spares a veteran the fee on top of the loan. */
const QUOTED = ["loanScenarios", "loanProperties", "loanIncomes"];

export async function updateFeeQuotes(ctx: MutationCtx, { newLoan, oldLoan, rows }: LoanChange): Promise<void> {
  const isConcerned = newLoan && (!sharesQuotes(newLoan, oldLoan) || rows.some(({ table }) => QUOTED.includes(table)));
  if (isConcerned) await renewFeeQuotes(ctx, newLoan);
}

interface Occasion {
  /** A member looks at the costs of the active scenario. */
  isOpened?: boolean;
  /** The service was connected: earlier questions may have met a refused login. */
  isConnectedAnew?: boolean;
}

/** What was quoted holds on, or is asked for anew. Leads are only quoted once a member opens their costs. */
export async function renewFeeQuotes(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  { isOpened = false, isConnectedAnew = false }: Occasion = {},
): Promise<void> {
  const isConnected = (await feeLogin(ctx, loan.orgId)) !== undefined;
  const all = await quotesForLoan(ctx, loan._id);
  if (!isConnected && all.length === 0) return;
  const property = await subjectOf(ctx, loan);
  const scenarios = await rowsOfLoan(ctx, "loanScenarios", loan._id);
  for (const scenario of scenarios) {
    const quotes = all.filter(({ scenarioId }) => scenarioId === scenario._id);
    const request = await feeRequest(ctx, loan, scenario, property);
    const askedFor = request && JSON.stringify(request);
    const isAgreed = keepsFees(loan) && quotes.length > 0 && quotes.every((quote) => isSameDeal(request, quote));
    const told = all.find((quote) => quote.askedFor === askedFor)?.scenarioId;
    if (isAgreed || isAnswered(quotes, askedFor)) await keepQuotes(ctx, quotes, loan, scenario, property);
    else if (told) {
      // Another scenario of the loan differs in its rate alone: its quote is copied.
      await dropQuotes(ctx, quotes);
      const copies = all.filter(({ scenarioId }) => scenarioId === told);
      await keepQuotes(ctx, await copyQuotes(ctx, copies, scenario._id), loan, scenario, property);
    } else if (
      askedFor &&
      isConnected &&
      (loan.stage !== "lead" || (isOpened && scenario._id === loan.activeScenarioId))
    )
      await askOnce(ctx, scenario._id, askedFor, isConnectedAnew);
    else await dropQuotes(ctx, quotes);
  }
}

const copyQuotes = (ctx: MutationCtx, quotes: readonly Doc<"loanFees">[], scenarioId: Id<"loanScenarios">) =>
  Promise.all(
    quotes.map(async (quote) => {
      const id = await ctx.db.insert("loanFees", { ...without(quote, "_id", "_creationTime"), scenarioId });
      return (await ctx.db.get(id))!;
    }),
  );

export const questionOf = (ctx: QueryCtx, scenarioId: Id<"loanScenarios">): Promise<Doc<"feeQuestions"> | null> =>
  ctx.db
    .query("feeQuestions")
    .withIndex("by_scenarioId", (q) => q.eq("scenarioId", scenarioId))
    .unique();

/** How late a planned question may be. */
const LATENESS = 2 * 60_000;

/** When a question no longer counts as under way, if its next job is due after `time`. */
export const underWayFor = (time: number): number => Date.now() + time + LATENESS;

/** Edits that don't change what is asked for must not ask again. */
async function askOnce(
  ctx: MutationCtx,
  scenarioId: Id<"loanScenarios">,
  askedFor: string,
  isAnew: boolean,
): Promise<void> {
  const known = await questionOf(ctx, scenarioId);
  if (!isAnew && known?.askedFor === askedFor && known.until > Date.now()) return;
  if (known) await ctx.db.delete(known._id);
  const question = { scenarioId, askedFor, until: underWayFor(SETTLED_AFTER) };
  const questionId = await ctx.db.insert("feeQuestions", question);
  await ctx.scheduler.runAfter(SETTLED_AFTER, internal.feeQuotes.ask, { scenarioId, askedFor, questionId });
}

/** Whether the scenario's costs are estimates that the service could replace, and is asked to. */
export async function missingQuote(
  ctx: QueryCtx,
  loan: Doc<"newLoans">,
  scenario: Scenario,
): Promise<"asked" | "unasked" | undefined> {
  if (!(await feeLogin(ctx, loan.orgId))) return undefined;
  const request = await feeRequest(ctx, loan, scenario, await subjectOf(ctx, loan));
  const askedFor = request && JSON.stringify(request);
  const quotes = await quotesOf(ctx, scenario);
  if (!askedFor || isAnswered(quotes, askedFor) || (keepsFees(loan) && quotes.length > 0)) return undefined;
  return (await questionOf(ctx, scenario._id))?.askedFor === askedFor ? "asked" : "unasked";
}

const DEAL = ["purpose", "loanAmountCents", "purchasePriceAmountCents", "state", "county"] as const;

/** A corrected address must not bring what was agreed for a closing up to today's prices. */
function isSameDeal(request: FeeRequest | undefined, { askedFor }: Doc<"loanFees">): boolean {
  const asked = JSON.parse(askedFor!) as FeeRequest;
  return !request || DEAL.every((field) => request[field] === asked[field]);
}

/** The rate or the occupancy has changed, and nothing that these fees depend on. */
async function keepQuotes(
  ctx: MutationCtx,
  quotes: readonly Doc<"loanFees">[],
  loan: Doc<"newLoans">,
  scenario: Scenario,
  property: Property | null,
): Promise<void> {
  for (const { _id, fact, recordedAt } of quotes) {
    const inputsKey = loanFeeInputsKey(loan, scenario, property && propertyFacts(property), recordedAt);
    if (fact.kind === "quote" && fact.inputsKey !== inputsKey)
      await ctx.db.patch(_id, { fact: { ...fact, inputsKey } });
  }
}
