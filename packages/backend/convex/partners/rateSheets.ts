import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { INVESTOR_PRODUCTS, INVESTORS } from "@velto/pricing/investor-products";
import type { InvestorKey, InvestorProduct } from "@velto/pricing/types";
import { writeRateSheet } from "@velto/pricing/rate-sheet";
import { writeRateWorkbook } from "@velto/pricing/rate-workbook";
import { admits } from "@velto/pricing/utils/catalog";
import writeWorkbook from "write-excel-file/universal";
import { AGENCY_ADJUSTMENTS } from "./agencyGrids";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { fetchPublished, type PublishedFile } from "./published";

/** Hands out an investor's newest rate sheet as it was published. Fails when there is none. */
interface RateSheetPartner {
  newestSheet(investorNmlsId: string): Promise<PublishedFile>;
}

const client = (access: PartnerAccess): RateSheetPartner => ({
  newestSheet: (investorNmlsId) =>
    fetchPublished(access, investorNmlsId, {
      name: "The rate sheet",
      contentType: "text/csv",
      extension: "csv",
      largest: 20_000_000,
    }),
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

/** Whether the agencies' risk charges apply: not to loans for low incomes, nor to the shortest terms. */
function carriesGrids(product: InvestorProduct): boolean {
  const takes = (facts: PricingInputs) => admits(product, facts);
  const isLong = takes({ termMonths: 240 }) || takes({ termMonths: 360 });
  return isLong && takes({ programProvider: "conventional" }) && takes({ productProgram: "standard" });
}

const GRIDS = { adjustments: [...AGENCY_ADJUSTMENTS], hasWaiver: true };

/** Prices differ a little between investors, and move from day to day. */
const shiftOf = (investorNmlsId: string, date: string) =>
  ((Number(investorNmlsId) + Date.parse(date) / 86_400_000) % 3) * 0.125 - 0.125;

/** A made-up sheet of that investor and day, always the same for the same day. */
export async function seedRateSheet(investorNmlsId: string, date: string): Promise<PublishedFile> {
  const investor = (Object.keys(INVESTORS) as InvestorKey[]).find((key) => INVESTORS[key].nmlsId === investorNmlsId);
  if (!investor) throw new Error("This investor publishes no rate sheet.");
  const shift = shiftOf(investorNmlsId, date);
  const products = INVESTOR_PRODUCTS[investor].filter(({ eligibility }) => eligibility.length > 0);
  const sheet = {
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
      return { productId: product.id, offers, ...(carriesGrids(product) && GRIDS) };
    }),
  };
  const name = `${INVESTORS[investor].name} ${date} (sample data)`;
  const workbook = writeRateWorkbook(sheet);
  if (!workbook)
    return {
      fileName: `${name}.csv`,
      contentType: "text/csv",
      bytes: new TextEncoder().encode(writeRateSheet(sheet)).buffer,
    };
  const file = await writeWorkbook(workbook as Parameters<typeof writeWorkbook>[0]).toBlob();
  return { fileName: `${name}.xlsx`, contentType: file.type, bytes: await file.arrayBuffer() };
}

/** Flagstar plays an investor that can't be reached. */
const standIn: RateSheetPartner = {
  async newestSheet(investorNmlsId) {
    if (investorNmlsId === "417490") throw new Error("The rate sheet service can't be reached.");
    return seedRateSheet(investorNmlsId, new Date().toISOString().slice(0, 10));
  },
};

export const rateSheetPartner = () =>
  choosePartner({ settings: "RATE_SHEETS", client, standIn, missing: "No rate sheet service is connected." });
