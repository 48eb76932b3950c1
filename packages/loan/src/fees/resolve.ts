/*
 * Boils the recorded facts and derived estimates of a scenario down to one value per charge key
 * and adds these up. Records are first narrowed to the scenario and property and sorted by time;
 * later steps take the last of a kind as the newest, so they depend on that order. Each charge
 * gets its gross amount, concession, payments and freshness by itself, while the general lender
 * credit comes off the total alone. Doubts about a charge don't stop the sums but come back as
 * warnings or review reasons.
 */
import type { FeeAllocation, FeeEstimate, FeeFact, FeeRecord, ResolvedCharge, ResolvedFees } from "./types";
import { RuleError } from "@velto/utils/rule-error";

export interface ResolveLoanFeesInput {
  derived: FeeEstimate[];
  lenderCreditAmountCents: number;
  now: number;
  propertyId?: string;
  /** What the scenario looks like now; a quote made for other inputs is stale. */
  quoteInputsKey?: string;
  scenarioId?: string;
  sources: FeeRecord[];
}

/** The current value of every closing charge of a scenario, with its totals. */
export function resolveLoanFees(input: ResolveLoanFeesInput): ResolvedFees {
  const { lenderCreditAmountCents } = input;
  if (!Number.isSafeInteger(lenderCreditAmountCents) || lenderCreditAmountCents < 0)
    throw new RuleError("Enter a nonnegative fee amount in cents");

  const estimates = new Map(input.derived.map((estimate) => [estimate.chargeKey, estimate]));
  const records = new Map<string, FeeRecord[]>();
  // Appending keeps the order of time within each key, on which `at(-1)` and `findLast` in
  // resolveCharge rely.
  for (const record of recordsInForce(input))
    records.set(record.chargeKey, [...(records.get(record.chargeKey) ?? []), record]);
  const warnings: string[] = [];
  const charges: ResolvedCharge[] = [];
  for (const chargeKey of new Set([...estimates.keys(), ...records.keys()])) {
    const charge = resolveCharge(chargeKey, records.get(chargeKey) ?? [], estimates.get(chargeKey), input);
    // Nothing comes back for a key that has, say, only a concession and no quote, actual charge or
    // estimate to apply it to.
    if (charge) charges.push(charge);
    else warnings.push(`Review ${chargeKey}: its source charge is unavailable.`);
  }

  // These payments aren't taken off their charges, since the whole credit comes off the total
  // below; doing both would count it twice.
  const creditPayments = charges
    .flatMap((charge) => charge.payments)
    .filter((payment) => payment.usesGeneralLenderCredit);
  if (sum(creditPayments, (payment) => payment.amountCents) > lenderCreditAmountCents)
    warnings.push("Allocations exceed the scenario's general lender credit.");
  const payable = sum(charges, (charge) => charge.borrowerPayableAmountCents);
  return {
    borrowerPayableAfterCreditCents: Math.max(0, payable - lenderCreditAmountCents),
    borrowerPayableBeforeCreditCents: payable,
    charges,
    concessionAmountCents: sum(charges, (charge) => charge.appliedConcessionAmountCents),
    grossAmountCents: sum(charges, (charge) => charge.grossAmountCents),
    lenderCreditAmountCents,
    unusedLenderCreditAmountCents: Math.max(0, lenderCreditAmountCents - payable),
    warnings,
  };
}

/**
 * A record without a scenario or property applies to every one. Ties in time are broken by
 * creation and then by id, so the result doesn't hang on the order of `sources`.
 */
function recordsInForce({ sources, scenarioId, propertyId }: ResolveLoanFeesInput): FeeRecord[] {
  return sources
    .filter((record) => record.scenarioId === undefined || record.scenarioId === scenarioId)
    .filter((record) => record.propertyId === undefined || record.propertyId === propertyId)
    .toSorted(
      (a, b) =>
        a.recordedAt - b.recordedAt ||
        a._creationTime - b._creationTime ||
        (a._id < b._id ? -1 : a._id > b._id ? 1 : 0),
    );
}

function resolveCharge(
  chargeKey: string,
  records: FeeRecord[],
  estimate: FeeEstimate | undefined,
  input: ResolveLoanFeesInput,
): ResolvedCharge | undefined {
  // An actual charge wins over a quote, even a newer one; the estimate serves only where neither
  // exists.
  const selected = ofKind(records, "actual").at(-1) ?? ofKind(records, "quote").at(-1);
  const charge = selected?.fact.charge ?? estimate?.charge;
  if (!charge) return;

  const corrections = ofKind(records, "correction");
  // A correction holds only for the record it names. Once an actual charge replaces a corrected
  // quote, the correction no longer changes the amount and leads to a review reason instead.
  const correction = corrections.findLast((record) => record.fact.replacesFeeId === selected?._id);
  const superseded = corrections.some((record) => record.fact.replacesFeeId !== selected?._id);
  const gross = correction?.amountCents ?? selected?.amountCents ?? estimate!.amountCents;
  const concession = ofKind(records, "concession").at(-1)?.amountCents ?? 0;
  // What the borrower gets back, as the adjustment of an escrow account, is below zero.
  const appliedConcession = Math.min(concession, Math.max(0, gross));
  const net = gross - appliedConcession;

  const payments = allocationsInForce(ofKind(records, "allocation"), selected?._id);
  // Planned payments of others count like paid ones; the buyer's own count only once paid before
  // closing.
  const otherPayers = payments.filter((payment) => payment.paidBy !== "Buyer" && !payment.usesGeneralLenderCredit);
  const prepaid = payments.filter(
    (payment) => payment.paidBy === "Buyer" && payment.status === "paid" && payment.timing.value === "BeforeClosing",
  );
  const otherPayerAmountCents = sum(otherPayers, (payment) => payment.amountCents);
  const borrowerPaidBeforeClosingCents = sum(prepaid, (payment) => payment.amountCents);

  const reviewReasons: string[] = [];
  if (superseded) reviewReasons.push("A correction refers to a replaced source charge.");
  if (concession > appliedConcession) reviewReasons.push("The concession exceeds the current gross charge.");
  if (sum(payments, (payment) => payment.amountCents) > Math.max(0, net))
    reviewReasons.push("Payment allocations exceed the charge after concessions.");

  // At 300 net, 200 from others and 150 paid early leave -50, which is raised to 0. A net of -20
  // is its own floor, so a refund stays -20.
  return {
    appliedConcessionAmountCents: appliedConcession,
    borrowerPaidBeforeClosingCents,
    borrowerPayableAmountCents: Math.max(
      Math.min(0, net),
      net - otherPayerAmountCents - borrowerPaidBeforeClosingCents,
    ),
    charge,
    chargeKey,
    concessionAmountCents: concession,
    correctionId: correction?._id,
    freshness: selected ? freshness(selected.fact, input) : "current",
    grossAmountCents: gross,
    otherPayerAmountCents,
    payments,
    reviewReasons,
    source: selected?.fact.kind ?? estimate!.source,
    sourceId: selected?._id,
    sourcePropertyId: selected?.propertyId,
  };
}

function ofKind<Kind extends FeeFact["kind"]>(records: FeeRecord[], kind: Kind) {
  return records.filter((record): record is FeeRecord<Extract<FeeFact, { kind: Kind }>> => record.fact.kind === kind);
}

/** The newest allocation of each key; a plan never replaces what has been paid. */
function allocationsInForce(records: FeeRecord<FeeAllocation>[], selectedId: string | undefined) {
  const byKey = new Map<string, ResolvedCharge["payments"][number]>();
  for (const { _id, amountCents, fact } of records) {
    // An allocation tied to a quote falls away when another record is selected; one that names no
    // source holds for whichever is.
    if (fact.sourceFeeId !== undefined && fact.sourceFeeId !== selectedId) continue;
    if (fact.status === "planned" && byKey.get(fact.allocationKey)?.status === "paid") continue;
    byKey.set(fact.allocationKey, { ...fact, amountCents, id: _id });
  }
  return [...byKey.values()];
}

/**
 * Expiry is checked before the inputs, and a quote is stale from the very moment it expires. Where
 * either key is missing there is nothing to compare, so the answer is "unknown".
 */
function freshness(fact: FeeFact, { now, quoteInputsKey }: ResolveLoanFeesInput): ResolvedCharge["freshness"] {
  if (fact.kind !== "quote") return "current";
  if (fact.expiresAt !== undefined && fact.expiresAt <= now) return "stale";
  if (!fact.inputsKey || !quoteInputsKey) return "unknown";
  return fact.inputsKey === quoteInputsKey ? "current" : "stale";
}

const sum = <Item>(items: Item[], amount: (item: Item) => number) =>
  items.reduce((total, item) => total + amount(item), 0);
