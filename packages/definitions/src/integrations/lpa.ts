// Loan Product Advisor, Freddie Mac's automated underwriting.

/** The roles in which an organisation may submit loans. */
export const LPA_SUBMITTING_ROLES = ["LoanSeller", "CorrespondentLender", "MortgageBroker"] as const;
export type LpaRole = (typeof LPA_SUBMITTING_ROLES)[number];

export const LPA_ROLE_OPTIONS: readonly { label: string; value: LpaRole }[] = [
  { label: "Broker", value: "MortgageBroker" },
  { label: "Correspondent Lender", value: "CorrespondentLender" },
  { label: "LoanSeller", value: "LoanSeller" },
];

/** Loan sellers have a number of another length. */
export const lpaNumberLength = (role: LpaRole) => (role === "LoanSeller" ? 6 : 7);

/** The sentence that refuses a number which this role can't have. */
export function lpaNumberFault(role: LpaRole, number: string): string | undefined {
  if (/^\d+$/.test(number) && number.length === lpaNumberLength(role)) return undefined;
  return role === "LoanSeller" ? "Enter your 6-digit Seller/Servicer number." : "Enter your 7-digit TPO number.";
}

export const LONGEST_LENDER_BRANCH = 4;

interface LpaProvider {
  /** Names the service in submissions. */
  code: string;
  name: string;
  slug: string;
  domain: string;
}

/** Services whose reports on assets and income are taken with a loan. */
export const LPA_AIM_PROVIDERS: readonly LpaProvider[] = [
  { code: "ARGL", name: "Argyle", slug: "argyle", domain: "argyle.com" },
  { code: "BLND", name: "Blend", slug: "blend-verifications", domain: "blend.com" },
  { code: "BLNI", name: "Blend Insights", slug: "blend-insights", domain: "blend.com" },
  { code: "CRLC", name: "CoreLogic", slug: "corelogic-aim", domain: "corelogic.com" },
  { code: "EFX", name: "Equifax", slug: "equifax-twn", domain: "theworknumber.com" },
  { code: "EXPN", name: "Experian", slug: "experian", domain: "experian.com" },
  { code: "FNCY", name: "Finicity", slug: "finicity", domain: "finicity.com" },
  { code: "FF", name: "FormFree (legacy reports)", slug: "formfree", domain: "formfree.com" },
  { code: "FM", name: "Freddie Mac AIM Check", slug: "freddie-mac-aim-check", domain: "freddiemac.com" },
  { code: "HLCN", name: "Halcyon", slug: "halcyon", domain: "halcyon.io" },
  {
    code: "ACIR",
    name: "Informative Research",
    slug: "informative-research-verifications",
    domain: "informativeresearch.com",
  },
  { code: "LCFT", name: "LoanCraft", slug: "loancraft", domain: "loancraft.net" },
  { code: "LNBM", name: "LoanLogics", slug: "loanlogics", domain: "loanlogics.com" },
  { code: "PLAD", name: "Plaid", slug: "plaid", domain: "plaid.com" },
  { code: "PSRV", name: "PointServ", slug: "pointserv", domain: "pointserv.com" },
  { code: "TRWK", name: "Truework", slug: "truework", domain: "truework.com" },
  { code: "TRUV", name: "Truv", slug: "truv", domain: "truv.com" },
];
