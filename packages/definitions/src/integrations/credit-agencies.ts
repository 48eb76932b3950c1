/** A company that reports borrowers' credit to lenders. */
export interface CreditAgency {
  /**
   * Unique among the rows, and the key by which the catalog finds an agency's domain and slug. A
   * new agency needs an entry there under the same code.
   */
  fannieMaeCode: string;
  /**
   * Not a key, as agencies can share it: "2138" stands in two rows with different titles, and
   * "3000" in those of SharperLending and SL Solutions.
   */
  freddieMacCode: string;
  /**
   * Worked out from the Fannie Mae code instead of being written in each row. With the present
   * rows it is true for Equifax Mortgage Solutions alone.
   */
  hasDirectIntegration: boolean;
  /** The network through which the agency is reached. */
  sponsor: string;
  /**
   * Repeats where one agency is reached through several networks, so a title needs its sponsor
   * beside it to name one row.
   */
  title: string;
}

/**
 * The two codes stand side by side and are both strings, Fannie Mae's first. Swapped, they would
 * still compile, but the catalog would look up the wrong code.
 */
type Row = readonly [title: string, sponsor: string, fannieMaeCode: string, freddieMacCode: string];

/** In the order in which screens list them. */
const ROWS: readonly Row[] = [
  ["A+ Credit Reporting", "MeridianLink", "316", "2138"],
  ["A+ Credit Reporting", "SharperLending", "315", "3138"],
  ["A+ Advantage Plus Credit Reporting", "MeridianLink", "138", "2138"],
  ["ACRANet", "SharperLending", "31", "3031"],
  ["Advantage Credit Bureau", "SharperLending", "313", "3301"],
  ["Advantage Credit Bureau", "MeridianLink", "310", "2301"],
  ["Advantage Credit", "Credit Interlink", "308", "7325"],
  ["Advantage Partners Solutions", "Credit Interlink", "251", "7251"],
  ["Advantage Partners Solutions", "MeridianLink", "226", "2226"],
  ["American Reporting Company", "MeridianLink", "139", "2016"],
  ["Birchwood Credit Services", "MeridianLink", "76", "2076"],
  ["Certified Credit Reporting", "MeridianLink", "283", "2071"],
  ["CIC Credit", "MeridianLink", "128", "2128"],
  ["Cisco Credit", "MeridianLink", "86", "2086"],
  ["Consumer Direct", "MeridianLink", "317", "2317"],
  ["CoreLogic Credco", "CoreLogic Credco", "1", "8000"],
  ["Credit Information Systems", "SharperLending", "298", "3298"],
  ["Credit Information Systems", "MeridianLink", "311", "2298"],
  ["Credit Technologies", "MeridianLink", "287", "2181"],
  ["Credit Technology", "MeridianLink", "161", "2161"],
  ["Equifax Mortgage Solutions", "Equifax Mortgage Solutions", "4", "5000"],
  ["Factual Data", "Factual Data", "3", "1000"],
  ["Funding Suite", "Xactus", "130", "9130"],
  ["Information Searching Company", "MeridianLink", "58", "2058"],
  ["Informative Research", "Informative Research", "2", "4000"],
  ["KCB Credit", "MeridianLink", "305", "2309"],
  ["Lenders One", "MeridianLink", "309", "2328"],
  ["Merchants Credit Bureau", "MeridianLink", "78", "2078"],
  ["MeridianLink", "MeridianLink", "281", "2000"],
  ["NCO / EGS / Alorica Credit Services", "SharperLending", "6", "3327"],
  ["Premium Credit Bureau", "MeridianLink", "299", "2294"],
  ["Premium Credit Bureau Data", "MeridianLink", "295", "2323"],
  ["SARMA", "MeridianLink", "302", "2302"],
  ["Service First Information Solutions", "MeridianLink", "229", "2229"],
  ["SettlementOne Data", "SharperLending", "290", "3315"],
  ["SettlementOne Data", "MeridianLink", "307", "2290"],
  ["SharperLending", "SharperLending", "282", "3000"],
  ["SL Solutions", "SharperLending", "5", "3000"],
  ["Unisource Credit", "SharperLending", "277", "3277"],
  ["Unisource Credit", "MeridianLink", "314", "2277"],
  ["United One", "MeridianLink", "63", "2063"],
  ["Xactus", "Xactus", "51", "9000"],
];

/**
 * Compared as a whole string with the Fannie Mae code, so neither "4000" nor a number 4 would
 * match.
 */
const DIRECT_CODE = "4";

/**
 * Keeps the order of `ROWS`, from which the catalog later takes each agency's place; moving a row
 * therefore changes the places of others. The row with "4" and "5000" becomes `fannieMaeCode` "4",
 * `freddieMacCode` "5000" and `hasDirectIntegration` true.
 */
export const CREDIT_PROVIDERS: readonly CreditAgency[] = ROWS.map(
  ([title, sponsor, fannieMaeCode, freddieMacCode]) => ({
    fannieMaeCode,
    freddieMacCode,
    hasDirectIntegration: fannieMaeCode === DIRECT_CODE,
    sponsor,
    title,
  }),
);

/**
 * Vendors that take an administrator's login as well. `orderCredit` is a path below the vendor's address. Test services
 * have theirs from the deployment (`CREDIT_ADDRESS`), so none stands here.
 */
export const DIRECT_CREDIT_VENDORS = {
  equifax: {
    displayName: "Equifax Mortgage",
    endpoints: { orderCredit: "/emsws/services/post/MergeCreditWWW" },
    integrationSlug: "equifax-mortgage-solutions",
    loanProductAdvisorCreditReportVendorIdentifier: "5",
    productionBaseUrl: null,
    sandboxBaseUrl: "",
    slug: "equifax",
    supportedMismoVersions: ["2.3"],
  },
  xactus: {
    displayName: "Xactus",
    endpoints: { orderCredit: "/credit_report" },
    integrationSlug: "xactus",
    loanProductAdvisorCreditReportVendorIdentifier: "9",
    productionBaseUrl: null,
    sandboxBaseUrl: "",
    slug: "xactus",
    supportedMismoVersions: ["3.4", "2.3"],
  },
} as const;
