import { fetchWithin } from "@velto/utils/fetch-within";
import { choosePartner, type PartnerAccess } from "./choosePartner";

interface TaxedProperty {
  streetAddress: string;
  city: string;
  state: string;
  zip: string;
  /** In cents. */
  value: number | undefined;
}

/** Looks up a property's taxes. Fails when the partner can't be reached. */
interface PropertyTaxPartner {
  findYearlyTax(property: TaxedProperty): Promise<{ amountCents: number } | "unavailable">;
}

const LONGEST_ANSWER = 60_000;

const client = ({ address, key }: PartnerAccess): PropertyTaxPartner => ({
  async findYearlyTax(property) {
    const response = await fetchWithin(LONGEST_ANSWER, address, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify(property),
    });
    if (response.status === 404) return "unavailable";
    if (!response.ok) throw new Error(`The property tax service answered with status ${response.status}.`);
    const { amountCents } = (await response.json()) as { amountCents?: unknown };
    if (!Number.isSafeInteger(amountCents) || Number(amountCents) < 0) throw new Error("The property tax isn't a sum.");
    return { amountCents: Number(amountCents) };
  },
});

const SHARE_OF_VALUE = 0.012;

/** ZIP code 00000 has no records, and 99999 breaks the look-up. */
const standIn: PropertyTaxPartner = {
  async findYearlyTax({ zip, value }) {
    if (zip.startsWith("99999")) throw new Error("The property tax service can't be reached.");
    if (zip.startsWith("00000") || !value) return "unavailable";
    return { amountCents: Math.round(value * SHARE_OF_VALUE) };
  },
};

export const propertyTaxPartner = () =>
  choosePartner({ settings: "PROPERTY_TAX", client, standIn, missing: "No property tax service is connected." });
