import type { BusinessDetails } from "@velto/definitions/business-details";
import { parseAnyPhone } from "@velto/utils/phone";

/** The form shows "https://" beside its field. */
export const withoutScheme = (address: string): string => address.trim().replace(/^(https?:)?\/\//i, "");

export function websiteAddress(typed: string): string {
  const address = withoutScheme(typed);
  return address && `https://${address}`;
}

/** Turns the stored details into the texts that the form edits. */
export const editedBusiness = (business: BusinessDetails): BusinessDetails => ({
  ...business,
  ein: business.ein.replace(/\D/g, ""),
  phone: parseAnyPhone(business.phone)?.e164 ?? business.phone,
  region: business.region.toUpperCase(),
  website: websiteAddress(business.website),
  privacyPolicy: websiteAddress(business.privacyPolicy),
  terms: websiteAddress(business.terms),
});

export const changesOf = (known: BusinessDetails, next: BusinessDetails): Partial<BusinessDetails> =>
  Object.fromEntries(Object.entries(next).filter(([name, value]) => value !== known[name as keyof BusinessDetails]));
