import type { OrganizationValues } from "./letter-fields";

/** What letters read of the company's records. */
export interface LetterOrganization {
  name?: string;
  nmlsNumber?: string;
  imageUrl?: string;
  address?: { streetAddress?: string; city?: string; state?: string; zip?: string };
  businessInfo?: {
    street?: string;
    city?: string;
    region?: string;
    postal_code?: string;
    phone_number?: string;
    email?: string;
    website_url?: string;
  };
}

export interface LetterMarketing {
  brandColor?: string;
  displayName?: string;
  supportPhoneNumber?: string;
  customDomain?: string;
  domain?: string;
  squareLogoUrl?: string;
}

export interface LetterBranding {
  /** Where the letter's own accent is "brand". */
  accent: string;
  squareLogo: string | null;
  wordmark?: string | null;
}

export const DEFAULT_ACCENT = "#245c49";

type Candidate = string | null | undefined;

export const firstValue = (...candidates: Candidate[]): string => candidates.find(Boolean) ?? "";
const join = (separator: string, ...parts: Candidate[]) => parts.filter(Boolean).join(separator);

/** States are stored as "tx", and printed as in any address. */
const printedState = (state: Candidate) => (state?.length === 2 ? state.toUpperCase() : state);

/** The company's part of every letter: its colours, its logos, and what the text says of it. */
export function getOrganizationLetterDefaults(
  { name, nmlsNumber, imageUrl, address, businessInfo: business }: LetterOrganization,
  marketing: LetterMarketing | null | undefined,
  logos: { square?: string | null; wordmark?: string | null },
): { branding: LetterBranding; values: OrganizationValues } {
  // A part that was emptied by hand stays empty: it isn't filled up from what is known of the business.
  const street = address?.streetAddress ?? business?.street;
  const city = address?.city ?? business?.city;
  const state = printedState(address?.state ?? business?.region);
  const zip = address?.zip ?? business?.postal_code;
  const phone = firstValue(marketing?.supportPhoneNumber, business?.phone_number);
  return {
    branding: {
      accent: firstValue(marketing?.brandColor, DEFAULT_ACCENT),
      squareLogo: firstValue(logos.square, marketing?.squareLogoUrl, imageUrl) || null,
      wordmark: logos.wordmark,
    },
    values: {
      "organization.address": join(" · ", street, join(", ", city, join(" ", state, zip))),
      "organization.contact": join(" · ", phone, business?.email, nmlsNumber && `NMLS #${nmlsNumber}`),
      "organization.email": business?.email ?? "",
      "organization.name": firstValue(marketing?.displayName, name),
      "organization.nmls": nmlsNumber ?? "",
      "organization.phone": phone,
      "organization.website": firstValue(marketing?.customDomain, marketing?.domain, business?.website_url),
    },
  };
}
