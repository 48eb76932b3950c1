import { sandboxDelay } from "./sandbox";

export interface TaxedProperty {
  streetAddress: string;
  city: string;
  state: string;
  zip: string;
  /** In cents. */
  value: number | undefined;
}

/** Looks up what a property is taxed with. Fails when the partner can't be reached. */
export interface PropertyTaxPartner {
  /** How long to wait before asking, in milliseconds. */
  delay(): number;
  findYearlyTax(property: TaxedProperty): Promise<{ amountCents: number } | "unavailable">;
}

const SHARE_OF_VALUE = 0.012;

/** ZIP code 00000 has no records, and 99999 breaks the look-up. */
const sandbox: PropertyTaxPartner = {
  delay: sandboxDelay,
  async findYearlyTax({ zip, value }) {
    if (zip.startsWith("99999")) throw new Error("The property tax service can't be reached.");
    if (zip.startsWith("00000") || !value) return "unavailable";
    return { amountCents: Math.round(value * SHARE_OF_VALUE) };
  },
};

export function propertyTaxPartner(): PropertyTaxPartner {
  return sandbox;
}
