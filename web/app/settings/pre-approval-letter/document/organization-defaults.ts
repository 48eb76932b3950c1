/*
 * Turns a company's own record, its marketing record and its uploaded logos into the branding and
 * the organization values of a letter. Two rules of precedence apply. Address parts fall back to
 * the business details only when undefined, so an emptied one stays empty, while firstValue skips
 * empty strings as well and takes the next source.
 */
import { formatPhone } from "@velto/utils/phone";
import type { OrganizationValues } from "./letter-fields";

/** The company's records that letters use. */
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
  supportEmail?: string;
  domain?: string;
  customDomain?: string;
  squareLogoUrl?: string;
}

export interface LetterBranding {
  /** The colour for letters whose accent is "brand". */
  accent: string;
  /**
   * Null rather than "" when there is none, unlike the text values.
   */
  squareLogo: string | null;
  wordmark?: string | null;
}

export const DEFAULT_ACCENT = "#245c49";

type Candidate = string | null | undefined;

/**
 * Gives the first candidate that isn't empty, null or undefined, or "" if there is none.
 */
export const firstValue = (...candidates: Candidate[]): string => candidates.find(Boolean) ?? "";
/**
 * Empty parts are dropped together with their separator. City "Reno", state "nv" and no ZIP give
 * "Reno, NV", and a ZIP alone gives "78701".
 */
const join = (separator: string, ...parts: Candidate[]) => parts.filter(Boolean).join(separator);

/** States are stored as "tx", and printed as "TX". */
const printedState = (state: Candidate) => (state?.length === 2 ? state.toUpperCase() : state);

/** The company's part of every letter: its colours, logos and details. */
export function getOrganizationLetterDefaults(
  { name, nmlsNumber, imageUrl, address, businessInfo: business = {} }: LetterOrganization,
  marketing: LetterMarketing | null | undefined,
  logos: { square?: string | null; wordmark?: string | null },
): { branding: LetterBranding; values: OrganizationValues } {
  // An emptied field of the company's page stays empty.
  const { streetAddress = business.street, city = business.city } = address ?? {};
  // Each part falls back on its own, so an address can mix both sources: an empty street with no
  // city gives the business's "Reno, NV".
  const { state = business.region, zip = business.postal_code } = address ?? {};
  // The number is chosen before formatting, and the result serves both the phone and the contact
  // line.
  const phone = formatPhone(firstValue(marketing?.supportPhoneNumber, business.phone_number));
  const email = firstValue(marketing?.supportEmail, business.email);
  return {
    branding: {
      accent: firstValue(marketing?.brandColor, DEFAULT_ACCENT),
      squareLogo: firstValue(logos.square, marketing?.squareLogoUrl, imageUrl) || null,
      wordmark: logos.wordmark,
    },
    values: {
      "organization.address": join(" · ", streetAddress, join(", ", city, join(" ", printedState(state), zip))),
      "organization.contact": join(" · ", phone, email, nmlsNumber && `NMLS #${nmlsNumber}`),
      "organization.email": email,
      "organization.name": firstValue(marketing?.displayName, name),
      "organization.nmls": nmlsNumber ?? "",
      "organization.phone": phone,
      "organization.website": firstValue(marketing?.customDomain, marketing?.domain, business.website_url),
    },
  };
}
