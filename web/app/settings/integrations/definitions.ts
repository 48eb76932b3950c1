import { type CatalogEntry, INTEGRATION_CATALOG } from "@velto/definitions/integrations/catalog";
import { LPA_AIM_PROVIDERS } from "@velto/definitions/integrations/lpa";

interface Definition {
  /** The connection's kind; also the last part of its address. */
  kind: string;
  title: string;
  description: string;
  /** The domain by which its logo is found. */
  domain: string;
  /** Shown in place of a missing logo where the title's initials would be another one's, too. */
  mark?: string;
  /** Whether it is switched on in a dialog or on a page of its own. */
  setup: "dialog" | "page";
}

export interface ConnectionDefinition extends Definition {
  verification?: never;
  category?: never;
}
export interface VerificationDefinition extends Definition {
  verification: true;
  category?: never;
}
export interface CatalogDefinition extends Definition {
  category: "credit" | "feesAndTaxes";
  verification?: never;
}
export type IntegrationDefinition = ConnectionDefinition | VerificationDefinition | CatalogDefinition;

const connection = (kind: string, title: string, description: string, domain: string): ConnectionDefinition => ({
  kind,
  title,
  description,
  domain,
  setup: "dialog",
});

export const INTEGRATIONS = {
  encompass: connection("encompass", "Encompass", "Sync loan data with Encompass", "icemortgagetechnology.com"),
  arive: connection("arive", "ARIVE", "Hand loans over to ARIVE", "arive.com"),
  fannieMae: {
    ...connection("fannie-mae", "Fannie Mae", "Run Desktop Underwriter from loan data", "fanniemae.com"),
    mark: "DU",
  },
  freddieMac: {
    ...connection("freddie-mac", "Freddie Mac", "Run Loan Product Advisor from loan data", "freddiemac.com"),
    mark: "LPA",
  },
  // For the loading views of their pages; the list has them among the verification services.
  plaid: connection("plaid", "Plaid", "Verify assets & income with Plaid", "plaid.com"),
  truv: connection("truv", "Truv", "Verify assets, income, & employment with Truv", "truv.com"),
};

export const catalogDefinitionBase = ({ displayName, description, domain }: CatalogEntry) => ({
  title: displayName,
  description,
  domain,
});

const CREDIT_INTEGRATIONS: readonly CatalogDefinition[] = INTEGRATION_CATALOG.credit.map((entry) => ({
  ...catalogDefinitionBase(entry),
  category: "credit",
  kind: entry.slug,
  setup: "page",
}));

const LODESTAR_INTEGRATION: CatalogDefinition = {
  ...catalogDefinitionBase(INTEGRATION_CATALOG.feesAndTaxes[0]!),
  category: "feesAndTaxes",
  kind: "lodestar",
  setup: "page",
};

const VERIFICATION_INTEGRATIONS: readonly VerificationDefinition[] = LPA_AIM_PROVIDERS.map(
  ({ name, slug, domain }) => ({
    title: name,
    description:
      INTEGRATION_CATALOG.verifications.find((entry) => entry.slug === slug)?.description ??
      "Verify assets and income for LPA",
    domain,
    kind: slug,
    setup: "page",
    verification: true,
  }),
);

export const INTEGRATION_GROUPS: readonly { title: string; definitions: readonly IntegrationDefinition[] }[] = [
  { title: "Loan Origination System (LOS)", definitions: [INTEGRATIONS.encompass, INTEGRATIONS.arive] },
  { title: "Automated Underwriting System (AUS)", definitions: [INTEGRATIONS.fannieMae, INTEGRATIONS.freddieMac] },
  { title: "Verification", definitions: VERIFICATION_INTEGRATIONS },
  { title: "Credit Reports", definitions: CREDIT_INTEGRATIONS },
  { title: "Fees & Taxes", definitions: [LODESTAR_INTEGRATION] },
];

export const ALL_INTEGRATIONS: readonly IntegrationDefinition[] = INTEGRATION_GROUPS.flatMap(
  ({ definitions }) => definitions,
);

export const getVerificationIntegration = (slug: string): VerificationDefinition | undefined =>
  VERIFICATION_INTEGRATIONS.find(({ kind }) => kind === slug);

export const getCatalogIntegration = (slug: string): CatalogDefinition | undefined =>
  ALL_INTEGRATIONS.find(
    (definition): definition is CatalogDefinition => definition.category !== undefined && definition.kind === slug,
  );

/** `search` is trimmed and in lower case. */
export const matchesSearch = ({ title, description }: IntegrationDefinition, search: string): boolean =>
  [title, description].some((text) => text.toLowerCase().includes(search));
