import { resolveAnticipatedClosingDate } from "../closing-date";
import type { FeeRecord } from "./types";

interface QuoteScenario {
  purpose?: unknown;
  program?: unknown;
  baseLoanAmountCents?: number;
  noteAmountCents?: number;
  purchasePriceAmountCents?: number;
  rate?: { kind?: string; noteRatePercent?: number };
  proposedPropertyUsageType?: unknown;
  escrowElection?: string;
}

interface QuoteProperty {
  _id?: string;
  purchasePriceAmountCents?: number;
  classification?: unknown;
  countyName?: string;
  address?: {
    addressLine1?: string;
    addressLine2?: string;
    unitIdentifier?: string;
    city?: string;
    stateCode?: string;
    postalCode?: string;
    countryCode?: string;
  };
}

/**
 * When the fees that count for a scenario were quoted. Without a closing date the key counts one from its day, and no quote
 * gets old by midnight alone.
 */
export const quotedAt = (records: readonly FeeRecord[], scenarioId: string, now: number): number =>
  records.findLast(({ fact, ...record }) => fact.kind === "quote" && record.scenarioId === scenarioId)?.recordedAt ??
  now;

/**
 * Text of everything that a fee quote depends on. The key is stored with each quote and compared as text, so order
 * and spelling of its members must never change.
 */
export function loanFeeInputsKey(
  loan: { anticipatedClosingDate?: string; timezone?: string },
  scenario: QuoteScenario,
  property: QuoteProperty | null | undefined,
  at: number,
): string {
  const address = property?.address;
  const values = [
    scenario.purpose,
    scenario.program,
    scenario.baseLoanAmountCents ?? scenario.noteAmountCents,
    scenario.purchasePriceAmountCents ?? property?.purchasePriceAmountCents,
    scenario.rate?.noteRatePercent,
    scenario.rate?.kind,
    scenario.proposedPropertyUsageType,
    scenario.escrowElection,
    resolveAnticipatedClosingDate(loan, at),
    property?._id,
    property?.classification,
    property?.countyName,
    address?.addressLine1,
    address?.addressLine2,
    address?.unitIdentifier,
    address?.city,
    address?.stateCode,
    address?.postalCode,
    address?.countryCode,
  ];
  return JSON.stringify(values.map((value) => value ?? null));
}
