import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { INVESTOR_PRODUCTS, INVESTORS } from "@velto/pricing/investor-products";
import type { InvestorKey, InvestorProduct } from "@velto/pricing/types";
import { writeRateSheet } from "@velto/pricing/rate-sheet";
import { admits } from "@velto/pricing/utils/catalog";
import { choosePartner, type PartnerAccess } from "./choosePartner";

export interface RateSheetFile {
  fileName: string;
  contentType: string;
  bytes: ArrayBuffer;
}

/** Hands out an investor's newest rate sheet as it was published. Fails when there is none. */
interface RateSheetPartner {
  newestSheet(investorNmlsId: string): Promise<RateSheetFile>;
}

const LONGEST_ANSWER = 60_000;
const LARGEST_SHEET = 20_000_000;

const client = ({ address, key }: PartnerAccess): RateSheetPartner => ({
  async newestSheet(investorNmlsId) {
    const response = await fetch(`${address}/${encodeURIComponent(investorNmlsId)}`, {
      headers: { authorization: `Bearer ${key}` },
      signal: AbortSignal.timeout(LONGEST_ANSWER),
    });
    if (!response.ok) throw new Error(`The rate sheet service answered with status ${response.status}.`);
    const bytes = await response.arrayBuffer();
    if (bytes.byteLength > LARGEST_SHEET) throw new Error("The rate sheet is too large.");
    const [, name = ""] = /filename="([^"]+)"/.exec(response.headers.get("content-disposition") ?? "") ?? [];
    return {
      // A name from outside leads nowhere but to a download.
      fileName: name.replace(/[^\w .()-]/g, "").trim() || `${investorNmlsId}.csv`,
      contentType: response.headers.get("content-type") ?? "text/csv",
      bytes,
    };
  },
});

const LOCK_DAYS = [15, 30, 45, 60];
const RATES = Array.from({ length: 21 }, (_, index) => 5.5 + index * 0.125);

/** The rate that costs nothing at the usual lock period, by the kind of loan. */
function parRate(product: InvestorProduct): number {
  const takes = (facts: PricingInputs) => admits(product, facts);
  if (!takes({ programProvider: "conventional" })) return takes({ programProvider: "nonQm" }) ? 7.5 : 6.125;
  const isJumbo = takes({ productProgram: "jumbo" }) || takes({ productProgram: "jumboSmart" });
  if (isJumbo && !takes({ productProgram: "standard" })) return 6.75;
  if (!takes({ rateType: "fixed" })) return 6.25;
  return takes({ termMonths: 180 }) && !takes({ termMonths: 360 }) ? 5.875 : 6.625;
}

/** Investors lie a little apart, and each of them moves from day to day. */
const shiftOf = (investorNmlsId: string, date: string) =>
  ((Number(investorNmlsId) + Date.parse(date) / 86_400_000) % 3) * 0.125 - 0.125;

/** A sheet as the investor might publish it on that day, always the same one for the same day. */
export function seedRateSheet(investorNmlsId: string, date: string): RateSheetFile {
  const investor = (Object.keys(INVESTORS) as InvestorKey[]).find((key) => INVESTORS[key].nmlsId === investorNmlsId);
  if (!investor) throw new Error("This investor publishes no rate sheet.");
  const shift = shiftOf(investorNmlsId, date);
  const products = INVESTOR_PRODUCTS[investor].filter(({ eligibility }) => eligibility.length > 0);
  const text = writeRateSheet({
    investorNmlsId,
    effectiveAt: Date.parse(date),
    products: products.map((product) => {
      const par = parRate(product) + shift;
      const offers = LOCK_DAYS.flatMap((lockDays) =>
        RATES.map((ratePercent) => {
          const costPoints = (par - ratePercent) * 4 + ((lockDays - 30) / 15) * 0.125;
          return { lockDays, ratePercent, costPoints };
        }),
      );
      return { productId: product.id, offers };
    }),
  });
  return {
    fileName: `${INVESTORS[investor].name} ${date} (sample data).csv`,
    contentType: "text/csv",
    bytes: new TextEncoder().encode(text).buffer,
  };
}

/** Flagstar can't be reached. */
const standIn: RateSheetPartner = {
  async newestSheet(investorNmlsId) {
    if (investorNmlsId === "417490") throw new Error("The rate sheet service can't be reached.");
    return seedRateSheet(investorNmlsId, new Date().toISOString().slice(0, 10));
  },
};

export const rateSheetPartner = () =>
  choosePartner({ settings: "RATE_SHEETS", client, standIn, missing: "No rate sheet service is connected." });
