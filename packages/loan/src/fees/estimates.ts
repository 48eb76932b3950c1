import { percentOfCents } from "@velto/utils/money";
import type { FeeCharge, FeeEstimate } from "./types";

/** What the charges of a closing depend on, as far as it is known. Amounts are whole cents. */
interface ClosingTerms {
  baseLoanAmountCents?: number | undefined;
  noteAmountCents?: number | undefined;
  noteRatePercent?: number | undefined;
  discountPointsPercent?: number | undefined;
  isPurchase: boolean;
  borrowerCount: number;
  /** YYYY-MM-DD; missing until it is set. */
  closingDate?: string | undefined;
}

/** From the closing to the end of its month: the first payment is due a month later. Half a month until its day is known. */
function daysOfInterest(closingDate: string | undefined): number {
  if (!closingDate) return 15;
  const [year, month, day] = closingDate.split("-").map(Number) as [number, number, number];
  return new Date(Date.UTC(year, month, 0)).getUTCDate() - day + 1;
}

const share = (amount: number | undefined, percent: number | undefined) =>
  amount === undefined || percent === undefined ? null : percentOfCents(amount, percent);

const AMOUNTS = {
  discountPoints: ({ baseLoanAmountCents, discountPointsPercent }) => share(baseLoanAmountCents, discountPointsPercent),
  appraisalFee: () => 650_00,
  creditReportFee: ({ borrowerCount }) => (borrowerCount > 0 ? 85_00 * borrowerCount : null),
  floodCertificateFee: () => 12_00,
  mersRegistrationFee: () => 24_95,
  taxServiceFee: () => 85_00,
  titleDocumentPrepFee: ({ isPurchase }) => (isPurchase ? 150_00 : null),
  lendersTitleInsurance: ({ baseLoanAmountCents }) => share(baseLoanAmountCents, 0.25),
  titleSearch: () => 350_00,
  prepaidInterest: ({ noteAmountCents, baseLoanAmountCents, noteRatePercent = 0, closingDate }) => {
    const yearly = ((noteAmountCents ?? baseLoanAmountCents ?? 0) * noteRatePercent) / 100;
    // Rounded once: a year in whole cents makes the days a cent off.
    return yearly ? Math.round((yearly * daysOfInterest(closingDate)) / 365) : null;
  },
} satisfies Record<string, (terms: ClosingTerms) => number | null>;

type EstimatedCharge = keyof typeof AMOUNTS;

const charge = (
  name: string,
  type: string,
  section: string,
  paidTo: "Lender" | "ThirdPartyProvider",
  kind = "fee",
): FeeCharge => ({ name, item: { kind, type: { value: type } }, section, paidTo: { value: paidTo } });

/** Fees that a quoting service knows for the place and the amounts. Title fees replace their estimates. */
export const QUOTED_FEES = ["lendersTitleInsurance", "titleSearch", "recording", "transferTax"] as const;
export type QuotedFee = (typeof QUOTED_FEES)[number];

const ORIGINATION = "OriginationCharges";
const FIXED = "ServicesYouCannotShopFor";
const SHOPPED = "ServicesYouCanShopFor";

const CHARGES: Record<EstimatedCharge, FeeCharge> = {
  discountPoints: charge("Discount Points", "LoanDiscountPoints", ORIGINATION, "Lender"),
  appraisalFee: charge("Appraisal Fee", "AppraisalFee", FIXED, "ThirdPartyProvider"),
  creditReportFee: charge("Credit Report Fee", "CreditReportFee", FIXED, "ThirdPartyProvider"),
  floodCertificateFee: charge("Flood Certificate Fee", "FloodCertification", FIXED, "ThirdPartyProvider"),
  mersRegistrationFee: charge("MERS Registration Fee", "MERSRegistrationFee", FIXED, "ThirdPartyProvider"),
  taxServiceFee: charge("Tax Service", "TaxServiceFee", FIXED, "ThirdPartyProvider"),
  titleDocumentPrepFee: charge(
    "Title - Document Prep Fee",
    "TitleDocumentPreparationFee",
    SHOPPED,
    "ThirdPartyProvider",
  ),
  lendersTitleInsurance: charge(
    "Title - Lenders Title Insurance",
    "TitleLendersCoveragePremium",
    SHOPPED,
    "ThirdPartyProvider",
  ),
  titleSearch: charge("Title - Title Search", "TitleAbstractFee", SHOPPED, "ThirdPartyProvider"),
  prepaidInterest: charge("Prepaid Interest", "PrepaidInterest", "Prepaids", "Lender", "prepaid"),
};

export const GOVERNMENT = "TaxesAndOtherGovernmentFees";

interface QuotedLine {
  kind: QuotedFee;
  name: string;
  amountCents: number;
}

/** Several taxes may be owed for one closing, each under its own name. */
function quotedCharge({ kind, name }: QuotedLine): { chargeKey: string; charge: FeeCharge } {
  if (kind === "lendersTitleInsurance" || kind === "titleSearch") return { chargeKey: kind, charge: CHARGES[kind] };
  const type = kind === "recording" ? "RecordingFeeTotal" : "TransferTaxTotal";
  return { chargeKey: `${kind}:${name}`, charge: charge(name, type, GOVERNMENT, "ThirdPartyProvider") };
}

/** The lines of a quote as charges. A policy and its endorsements are added up to one charge. */
export function quotedCharges(lines: readonly QuotedLine[]) {
  const charges = new Map<string, ReturnType<typeof quotedCharge> & { amountCents: number }>();
  for (const line of lines) {
    const quoted = quotedCharge(line);
    const { amountCents = 0 } = charges.get(quoted.chargeKey) ?? {};
    charges.set(quoted.chargeKey, { ...quoted, amountCents: amountCents + line.amountCents });
  }
  return [...charges.values()];
}

/** An amount that rests on an unknown fact is null, never 0. */
export const closingEstimates = (terms: ClosingTerms): Record<EstimatedCharge, number | null> =>
  Object.fromEntries(
    Object.entries(AMOUNTS).map(([key, amount]) => [key, (amount as (terms: ClosingTerms) => number | null)(terms)]),
  ) as Record<EstimatedCharge, number | null>;

export interface OriginationFee {
  key: string;
  name: string;
  amountCents: number;
}

/** The estimates as charges, until a quote or an actual charge takes their place. */
export function estimatedCharges(
  amounts: Record<EstimatedCharge, number | null>,
  originationFees: readonly OriginationFee[],
): FeeEstimate[] {
  const known = Object.entries(amounts).flatMap(([key, amountCents]) =>
    amountCents === null ? [] : [{ chargeKey: key, amountCents, charge: CHARGES[key as EstimatedCharge] }],
  );
  const own = originationFees.map(({ key, name, amountCents }) => ({
    chargeKey: `origination:${key}`,
    amountCents,
    charge: charge(name, "LoanOriginationFee", ORIGINATION, "Lender"),
  }));
  return [...own, ...known].map((estimate) => ({ ...estimate, source: "estimate" }));
}
