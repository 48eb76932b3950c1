import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { present } from "@velto/utils/present";
import type { Doc } from "../../_generated/dataModel";

interface LoanRecords {
  purpose: Doc<"loanScenarios">["purpose"];
  state: string | undefined;
  borrowers: readonly Doc<"loanPeople">[];
  declarations: readonly (Doc<"loanPersonDeclarations"> | null)[];
  employments: readonly Doc<"loanEmployments">[];
  propertyCount: number;
  at: number;
}

const CREDIT_EVENTS = [
  "bankruptcyIndicator",
  "priorPropertyForeclosureCompletedIndicator",
  "priorPropertyShortSaleCompletedIndicator",
  "priorPropertyDeedInLieuConveyedIndicator",
] as const;

/** Yes if any borrower says yes; nothing while none does and an answer is still open. */
function anyYes(answers: readonly (boolean | undefined)[]): boolean | undefined {
  if (answers.includes(true)) return true;
  return answers.length > 0 && answers.every((answer) => answer === false) ? false : undefined;
}

/** What the loan's records tell of pricing questions. A fact that they don't tell is left out, so that an answer counts. */
export function recordedFacts(records: LoanRecords): PricingInputs {
  const { purpose, state, borrowers, declarations, employments, propertyCount, at } = records;
  const hadCreditEvent = anyYes(declarations.flatMap((given) => CREDIT_EVENTS.map((event) => given?.[event])));
  const current = employments.filter(({ employmentStatusType }) => employmentStatusType === "Current");
  const businesses = current.filter(({ selfEmployedIndicator }) => selfEmployedIndicator);
  return present({
    firstTimeBuyer: anyYes(declarations.map((given) => given?.borrowerFirstTimeHomebuyerIndicator)),
    foreignNational: declarations.some((given) => given?.citizenshipResidencyType === "NonResidentAlien") || undefined,
    itin: borrowers.some(({ taxpayerIdentifier }) => taxpayerIdentifier?.type === "ITIN") || undefined,
    noCreditEvent: hadCreditEvent === undefined ? undefined : !hadCreditEvent,
    selfEmployed: current.length === 0 ? undefined : businesses.length > 0,
    selfEmploymentMonths: shortestHistory(businesses, at),
    financedPropertyCount: propertyCount || undefined,
    // Only refinances of Texan homes can fall under it: elsewhere nobody need be asked.
    texas50a6: purpose?.kind === "purchase" || (state && state !== "tx") ? false : undefined,
  });
}

/** A borrower with several businesses has the history of the oldest; among the borrowers the newest owner counts. */
function shortestHistory(businesses: readonly Doc<"loanEmployments">[], at: number): number | undefined {
  const histories = new Map<string, number>();
  for (const { personId, startDate } of businesses) {
    const months = startDate ? monthsSince(startDate, at) : Number.NaN;
    if (Number.isFinite(months)) histories.set(personId, Math.max(histories.get(personId) ?? 0, months));
  }
  const owners = new Set(businesses.map(({ personId }) => personId));
  return histories.size > 0 && histories.size === owners.size ? Math.min(...histories.values()) : undefined;
}

/** Whole months from a calendar date on. */
function monthsSince(date: string, at: number): number {
  const [year = Number.NaN, month = 1, day = 1] = date.split("-").map(Number);
  const now = new Date(at);
  const months = (now.getUTCFullYear() - year) * 12 + now.getUTCMonth() + 1 - month;
  return Math.max(0, now.getUTCDate() < day ? months - 1 : months);
}
