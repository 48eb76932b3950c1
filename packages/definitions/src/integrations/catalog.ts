/*
 * Builds one catalog of services, grouped by category, from short rows and from the list of credit
 * agencies. Most groups are written here and go through `list`; the credit group is joined from
 * `CREDIT_PROVIDERS` and the metadata table by Fannie Mae code. The finished credit group is then
 * indexed by slug, so that a connection's kind leads back to its agency. All of this runs once,
 * when the module loads, and in this order, since the index reads the finished catalog.
 */
import { CREDIT_PROVIDERS } from "./credit-agencies";

/** A service that an organisation can work with. Its connection has the slug as its kind. */
export interface CatalogEntry {
  category: CatalogCategory;
  /**
   * Credit entries hold only the network here, such as "via MeridianLink". It tells apart two
   * entries with the same display name.
   */
  description: string;
  displayName: string;
  /** Names the company's logo. */
  domain: string;
  /**
   * Must be unique across all categories, because a connection's kind carries no category. This is
   * why Blend has "blend" for applications, and "blend-verifications" and "blend-insights" for
   * reports. Nothing checks this when the catalog is built.
   */
  slug: string;
}

/**
 * A category added here must also get a key in `INTEGRATION_CATALOG`, or the code won't compile.
 * An empty list is enough, as for "agents".
 */
type CatalogCategory = "agents" | "aus" | "credit" | "crm" | "feesAndTaxes" | "los" | "pos" | "ppe" | "verifications";

/**
 * Turns rows into entries by position. All four cells are strings, so the compiler doesn't notice
 * two that are swapped. The category is passed apart from the key under which the list stands, and
 * the two have to be kept equal by hand.
 */
const list = (
  category: CatalogCategory,
  rows: readonly (readonly [slug: string, displayName: string, description: string, domain: string])[],
): readonly CatalogEntry[] =>
  rows.map(([slug, displayName, description, domain]) => ({ category, description, displayName, domain, slug }));

/** By the code under which Fannie Mae knows a credit agency. */
export const creditProviderCatalogMetadata: Readonly<Record<string, { domain: string; slug: string }>> = {
  "316": { domain: "apluscreditreporting.com", slug: "a-plus-credit-reporting-meridianlink" },
  "315": { domain: "apluscreditreporting.com", slug: "a-plus-credit-reporting-sharperlending" },
  "138": { domain: "advcredit.com", slug: "a-plus-advantage-plus-credit-reporting" },
  "31": { domain: "acranet.com", slug: "acranet" },
  "313": { domain: "acbcredit.com", slug: "advantage-credit-bureau-sharperlending" },
  "310": { domain: "acbcredit.com", slug: "advantage-credit-bureau-meridianlink" },
  "308": { domain: "advantagecredit.com", slug: "advantage-credit-by-credit-interlink" },
  "251": { domain: "advantagepartnerssolutions.com", slug: "advantage-partners-solutions-by-credit-interlink" },
  "226": { domain: "advantagepartnerssolutions.com", slug: "advantage-partners-solutions-via-meridianlink" },
  "139": { domain: "arccreditsolutions.com", slug: "american-reporting-company" },
  "76": { domain: "birchwoodcreditservices.com", slug: "birchwood-credit-services" },
  "283": { domain: "certifiedcredit.com", slug: "certified-credit-reporting" },
  "128": { domain: "ciccredit.com", slug: "cic-credit" },
  "86": { domain: "ciscocredit.com", slug: "cisco-credit" },
  "317": { domain: "consumerdirect.com", slug: "consumer-direct" },
  "1": { domain: "corelogic.com", slug: "corelogic-credco" },
  "298": { domain: "ciscredit.com", slug: "credit-information-systems-cis" },
  "311": { domain: "ciscredit.com", slug: "credit-information-systems-meridianlink" },
  "287": { domain: "credittechnologies.com", slug: "credit-technologies" },
  "161": { domain: "ctinetwork.com", slug: "credit-technology-settlementone-data" },
  "4": { domain: "equifax.com", slug: "equifax-mortgage-solutions" },
  "3": { domain: "factualdata.com", slug: "factual-data-cbc" },
  "130": { domain: "covius.com", slug: "funding-suite-covius" },
  "58": { domain: "iscsite.com", slug: "information-searching-company" },
  "2": { domain: "informativeresearch.com", slug: "informative-research" },
  "305": { domain: "kcbcredit.com", slug: "kcb-credit" },
  "309": { domain: "lendersone.com", slug: "lenders-one" },
  "78": { domain: "mcbusa.com", slug: "merchants-credit-bureau" },
  "281": { domain: "meridianlink.com", slug: "meridianlink" },
  "6": { domain: "alorica.com", slug: "alorica" },
  "299": { domain: "premiumcreditbureau.com", slug: "premium-credit-bureau" },
  "295": { domain: "premiumcreditbureau.com", slug: "premium-credit-bureau-data" },
  "302": { domain: "sarma.com", slug: "sarma-via-meridianlink" },
  "229": { domain: "service1st.com", slug: "service-1st-information-solutions" },
  "290": { domain: "settlementone.com", slug: "settlementone-data-via-sharperlending" },
  "307": { domain: "settlementone.com", slug: "settlementone-data-via-meridianlink" },
  "282": { domain: "sharperlending.com", slug: "sharperlending-solutions" },
  "5": { domain: "sharperlending.com", slug: "sl-solutions" },
  "277": { domain: "unisourcecredit.com", slug: "unisource-credit-sharperlending" },
  "314": { domain: "unisourcecredit.com", slug: "unisource-credit-meridianlink" },
  "63": { domain: "unitedone.com", slug: "united-one-resources" },
  "51": { domain: "xactus.com", slug: "xactus" },
};

/**
 * Credit entries keep the order of `CREDIT_PROVIDERS`. Code "313", for example, brings the title
 * "Advantage Credit Bureau" and "via SharperLending" from the agency, and the domain and slug from
 * the metadata. Each agency's code needs a key in that table: the `!` silences the compiler, and
 * spreading undefined adds nothing, so the entry would have neither slug nor domain. The slugs
 * under `verifications` are the same as those in `LPA_AIM_PROVIDERS`, so change them together.
 */
export const INTEGRATION_CATALOG: Readonly<Record<CatalogCategory, readonly CatalogEntry[]>> = {
  agents: [],
  aus: list("aus", [
    ["fannie-mae", "Fannie Mae", "Run Desktop Underwriter from loan data", "fanniemae.com"],
    ["freddie-mac", "Freddie Mac", "Run Loan Product Advisor from loan data", "freddiemac.com"],
  ]),
  credit: CREDIT_PROVIDERS.map(({ fannieMaeCode, sponsor, title }) => ({
    category: "credit",
    description: `via ${sponsor}`,
    displayName: title,
    ...creditProviderCatalogMetadata[fannieMaeCode]!,
  })),
  crm: list("crm", [
    ["salesforce", "Salesforce", "Sync leads and relationships from Salesforce", "salesforce.com"],
    ["shape", "Shape", "Sync Shape leads and follow-up activity", "setshape.com"],
  ]),
  feesAndTaxes: list("feesAndTaxes", [
    ["lodestar", "LodeStar", "Quote title fees, recording fees, and transfer taxes", "lssoftwaresolutions.com"],
  ]),
  los: list("los", [
    ["encompass", "Encompass", "Sync Encompass loan data with Velto", "icemortgagetechnology.com"],
    ["arive", "Arive", "Sync Arive applications and loan activity", "arive.com"],
    ["lending-pad", "LendingPad", "Sync LendingPad loans and pipeline status", "lendingpad.com"],
    ["vesta", "Vesta", "Sync Vesta loan data and workflows", "vesta.com"],
  ]),
  pos: list("pos", [
    ["ncino", "nCino", "Sync borrower applications from nCino", "ncino.com"],
    ["blend", "Blend", "Sync borrower applications from Blend", "blend.com"],
  ]),
  ppe: list("ppe", [["polly", "Polly", "Price loans and products with Polly", "polly.io"]]),
  verifications: list("verifications", [
    ["blend-insights", "Blend Insights", "Connect Blend Insights reports for LPA", "blend.com"],
    ["formfree", "FormFree (legacy reports)", "Connect legacy FormFree reports for LPA", "formfree.com"],
    [
      "freddie-mac-aim-check",
      "Freddie Mac AIM Check",
      "Connect Freddie Mac AIM Check reports for LPA",
      "freddiemac.com",
    ],
    ["argyle", "Argyle", "Verify employment with Argyle", "argyle.com"],
    ["blend-verifications", "Blend", "Verify assets, income, and employment with Blend", "blend.com"],
    ["corelogic-aim", "CoreLogic", "Verify tax return data with CoreLogic", "corelogic.com"],
    ["equifax-twn", "Equifax (TWN)", "Verify income and employment with Equifax", "theworknumber.com"],
    ["experian", "Experian", "Verify income and employment with Experian", "experian.com"],
    ["finicity", "Finicity", "Verify assets, income, and employment with Finicity", "finicity.com"],
    ["halcyon", "Halcyon", "Verify tax data with Halcyon", "halcyon.io"],
    [
      "informative-research-verifications",
      "Informative Research",
      "Verify assets, income, and employment with Informative Research",
      "informativeresearch.com",
    ],
    ["loancraft", "LoanCraft", "Verify tax return data with LoanCraft", "loancraft.net"],
    ["loanlogics", "LoanLogics", "Verify tax return data with LoanLogics", "loanlogics.com"],
    ["plaid", "Plaid", "Verify assets and income with Plaid", "plaid.com"],
    ["pointserv", "PointServ", "Verify assets, income, and employment with PointServ", "pointserv.com"],
    ["truework", "Truework", "Verify income and employment with Truework", "truework.com"],
    ["truv", "Truv", "Verify assets, income, and employment with Truv", "truv.com"],
  ]),
};

/**
 * `place` counts from 0 in the order of the credit list: "advantage-credit-bureau-sharperlending"
 * has 4. The first agency's place is therefore falsy, and a missing agency is told by undefined
 * instead. Were two agencies to share a slug, the later one would replace the earlier.
 */
const agencies = new Map(INTEGRATION_CATALOG.credit.map((entry, place) => [entry.slug, { ...entry, place }]));

/** The agency behind a connection, with its place among all; none for the older kinds that name no network. */
export const creditAgencyOf = (kind: string) => agencies.get(kind);

/** A connection from before it mattered by which network the agency is reached, and what it may become. */
export const LEGACY_ADVANTAGE = "advantage-credit-bureau";
/**
 * Both are slugs of the credit group, under codes "310" and "313", so `creditAgencyOf` finds them,
 * though it finds nothing for the legacy kind itself. They are plain strings here, and a slug
 * renamed in the metadata must be renamed here too.
 */
export const LEGACY_ADVANTAGE_TARGETS: readonly string[] = [
  "advantage-credit-bureau-meridianlink",
  "advantage-credit-bureau-sharperlending",
];
