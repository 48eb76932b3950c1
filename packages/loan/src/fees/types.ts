/** A charge as it stands on the closing disclosure; item, section, payer and payee are MISMO 3.4 values. */
export interface FeeCharge {
  name: string;
  item: { kind: string; type: { value: string } };
  section: string;
  paidTo: { value: string };
  /**
   * Any amount but 0 here keeps cash to close from being calculated.
   */
  financedAmountCents?: number;
}

export interface FeeEstimate {
  chargeKey: string;
  amountCents: number;
  source: string;
  charge: FeeCharge;
}

export interface FeeAllocation {
  kind: "allocation";
  /**
   * Of several allocations of a charge with the same key, one counts.
   */
  allocationKey: string;
  sourceFeeId?: string;
  status: "paid" | "planned";
  /** "Buyer" is the borrower. */
  paidBy: string;
  /**
   * Such a payment is measured against the scenario's lender credit and left out of what other
   * payers contribute to the charge.
   */
  usesGeneralLenderCredit: boolean;
  timing: { value: string };
}

/**
 * Only an actual charge or a quote brings its own description. The other kinds adjust a charge and
 * need one of these, or an estimate, to act on.
 */
export type FeeFact =
  | { kind: "actual"; charge: FeeCharge }
  | { kind: "quote"; charge: FeeCharge; expiresAt?: number; inputsKey?: string }
  | { kind: "correction"; replacesFeeId: string }
  | { kind: "concession" }
  | FeeAllocation;

/** One recorded fact about a charge. Records are only added: the newest of each kind counts. */
export interface FeeRecord<Fact extends FeeFact = FeeFact> {
  _id: string;
  _creationTime: number;
  recordedAt: number;
  scenarioId?: string;
  propertyId?: string;
  chargeKey: string;
  amountCents: number;
  fact: Fact;
}

/**
 * The concession is kept twice: as recorded, and as applied, which stops at the gross amount. The
 * payable amount is below zero only when the charge itself is.
 */
export interface ResolvedCharge {
  appliedConcessionAmountCents: number;
  borrowerPaidBeforeClosingCents: number;
  borrowerPayableAmountCents: number;
  charge: FeeCharge;
  chargeKey: string;
  concessionAmountCents: number;
  correctionId?: string;
  freshness: "current" | "stale" | "unknown";
  grossAmountCents: number;
  otherPayerAmountCents: number;
  payments: (FeeAllocation & { amountCents: number; id: string })[];
  reviewReasons: string[];
  source: string;
  sourceId?: string;
  sourcePropertyId?: string;
}

export interface ResolvedFees {
  borrowerPayableAfterCreditCents: number;
  borrowerPayableBeforeCreditCents: number;
  charges: ResolvedCharge[];
  concessionAmountCents: number;
  grossAmountCents: number;
  lenderCreditAmountCents: number;
  unusedLenderCreditAmountCents: number;
  warnings: string[];
}
