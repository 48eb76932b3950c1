/*
 * Builds the list of Rocket products as plain data, from which the product definitions and their
 * eligibility rules are made. Small builders fill in what a family of products shares, such as
 * sheet, program and term, and `ROWS` collects their results in order. `ROCKET_PRODUCT_SPECS` then
 * gives each row a default `interestOnly` and a code, and appends the home equity loans, which
 * skip that step. Many names, headings and keys are put together from arguments, so an edit to a
 * builder reaches its whole family.
 */
import type { PricingInputs } from "@velto/definitions/pricing-inputs";

type Program = NonNullable<PricingInputs["productProgram"]>;

/** One product of the rate sheet; `sheet`, `heading` and the tables tell where its prices stand there. */
export interface RocketProductSpec {
  readonly key: string;
  readonly code?: string;
  readonly name: string;
  readonly group: string;
  readonly sheet: string;
  readonly heading: string;
  readonly programs: readonly Program[];
  /**
   * Left out for jumbo and home equity products, which then count as conventional in `loanType`
   * but get no loan type rule.
   */
  readonly programProvider?: "conventional" | "fha" | "va" | "nonQm";
  /**
   * Has three states: true and false each ask for a balance rule, and undefined, as on jumbo,
   * non-QM, DSCR and home equity products, asks for none.
   */
  readonly highBalance?: boolean;
  readonly interestOnly: boolean;
  readonly rateType: "fixed" | "arm";
  readonly minimumTermMonths?: number;
  readonly maximumTermMonths?: number;
  readonly armFixedMonths?: number;
  readonly baseRateTable?: string;
  readonly buyupTable?: string;
}

/**
 * What a builder or literal has to supply; `code` is derived from `key` later, and `interestOnly`
 * defaults to false there.
 */
type Row = Omit<RocketProductSpec, "code" | "interestOnly"> & { readonly interestOnly?: boolean };

/**
 * With one argument the range shrinks to a single term: `fixed(30)` gives 360 to 360 months,
 * `fixed(26, 30)` gives 312 to 360.
 */
const fixed = (minimumYears: number, maximumYears = minimumYears) =>
  ({ rateType: "fixed", minimumTermMonths: minimumYears * 12, maximumTermMonths: maximumYears * 12 }) as const;

/**
 * Sets no term limits, just the fixed period: `arm(7)` gives 84 months.
 */
const arm = (fixedYears: number) => ({ rateType: "arm", armFixedMonths: fixedYears * 12 }) as const;

type Terms = ReturnType<typeof fixed> | ReturnType<typeof arm>;

const CONVENTIONAL = {
  group: "Conventional",
  sheet: "WS DU & LP Pricing",
  programs: ["standard"],
  programProvider: "conventional",
} as const;

/**
 * The heading puts the longer term first although the parameters start with the shorter one: (26,
 * 30, true) gives key `a30hb` and heading "30 Year - 26 Year High Balance". The key leaves out the
 * shorter term, so two ranges with the same upper end would clash.
 */
function conventionalFixed(minimumYears: number, years: number, highBalance: boolean): Row {
  const heading = `${years} Year - ${minimumYears} Year${highBalance ? " High Balance" : ""}`;
  return {
    ...CONVENTIONAL,
    ...fixed(minimumYears, years),
    key: `a${years}${highBalance ? "hb" : ""}`,
    name: `Conventional ${heading} Fixed`,
    heading,
    highBalance,
  };
}

/**
 * `("a76", 7)` gives `a76`, headed "7 Year ARM", and then `a76hb`, headed "7 Year High Balance
 * ARM".
 */
function conventionalArms(key: string, fixedYears: number): Row[] {
  return [false, true].map((highBalance) => {
    const heading = `${fixedYears} Year ${highBalance ? "High Balance " : ""}ARM`;
    return {
      ...CONVENTIONAL,
      ...arm(fixedYears),
      key: highBalance ? `${key}hb` : key,
      name: `Conventional ${heading}`,
      heading,
      highBalance,
    };
  });
}

/** Most blocks of the rate sheet are headed by the product's own name. */
const titled = (row: Omit<Row, "heading">): Row => ({ ...row, heading: row.name });

const affordable = (key: string, name: string, programs: readonly Program[], highBalance: boolean) =>
  titled({
    ...fixed(30),
    key,
    name,
    group: "Affordable",
    sheet: "WS Affordable Pricing",
    programs,
    programProvider: "conventional",
    highBalance,
  });

/** The values in which the standard and the jumbo products of a government program differ. */
interface Balance {
  /**
   * Suffix of the key. It has to differ between the two balances, which `government` tells apart
   * by it, and between programs of one provider, as the rest of the key is just the provider's
   * initial and some digits.
   */
  readonly ending: string;
  readonly years: readonly number[];
}

interface GovernmentProgram {
  readonly group: string;
  readonly sheet: string;
  readonly program: Program;
  readonly programProvider: "fha" | "va";
  /** Where the rate sheet abbreviates the program. */
  readonly headingName?: string;
  readonly standard: Balance;
  readonly jumbo: Balance;
}

/** Standard balances first, in each the fixed terms and then the 5-year ARM. */
function government({ program, headingName, standard, jumbo, ...shared }: GovernmentProgram): Row[] {
  return [standard, jumbo].flatMap(({ ending, years }) => {
    const highBalance = ending === jumbo.ending;
    // For FHA Streamline, 30 years and ending `sj` give key `f30sj`, name "30 Year FHA Streamline
    // Jumbo" and heading "30 Year FHA SL Jumbo". The credit qualifying streamline has the same
    // heading, so it takes the sheet to tell the two apart.
    const row = (digits: number, name: string, terms: Terms): Row => ({
      ...shared,
      ...terms,
      key: `${shared.programProvider[0]}${digits}${ending}`,
      name: name.replace("*", shared.group),
      heading: name.replace("*", headingName ?? shared.group),
      programs: [program],
      highBalance,
    });
    const size = highBalance ? " Jumbo" : "";
    return [
      ...years.map((count) => row(count, `${count} Year *${size}`, fixed(count))),
      row(52, `5 Year *${size} ARM`, arm(5)),
    ];
  });
}

const JUMBO = { group: "Jumbo", sheet: "WS NA Jumbo Pricing & LLPAs" } as const;

const NON_QM = { group: "Non-QM", sheet: "NQM", programs: ["standard"], programProvider: "nonQm" } as const;

const DSCR = { group: "DSCR", sheet: "DSCR", programs: ["dscr"], programProvider: "nonQm" } as const;

/**
 * The base rate table is named after the term, `homeEquity15` for 15 years; the buyup table is
 * shared unless the caller names another, as for 20 years.
 */
const homeEquity = (years: number, buyupTable = "homeEquityBuyup"): RocketProductSpec => ({
  ...fixed(years),
  key: `home-equity-${years}`,
  name: `${years} Year Home Equity Loan`,
  group: "Home Equity",
  sheet: "CES Pricing & LLPAs",
  heading: `${years}YR Home Equity Loan CLTV/FICO`,
  programs: ["homeEquity"],
  interestOnly: false,
  baseRateTable: `homeEquity${years}`,
  buyupTable,
});

/**
 * The first entry replaces `name` after the spread, so its key stays `a30` and its heading "30
 * Year - 26 Year".
 */
const ROWS: readonly Row[] = [
  { ...conventionalFixed(26, 30, false), name: "Conventional 30–26 Year Fixed" },
  conventionalFixed(21, 25, false),
  conventionalFixed(16, 20, false),
  conventionalFixed(11, 15, false),
  conventionalFixed(8, 10, false),
  conventionalFixed(26, 30, true),
  conventionalFixed(21, 25, true),
  conventionalFixed(16, 20, true),
  conventionalFixed(11, 15, true),
  conventionalFixed(8, 10, true),
  ...conventionalArms("a76", 7),
  ...conventionalArms("ax6", 10),
  ...conventionalArms("a56", 5),
  affordable("a30c", "30YR - Home Possible/HomeReady", ["homeReady", "homePossible"], false),
  affordable("a30ch", "30 Year - HomeReady HB", ["homeReady"], true),
  affordable("a30l", "30 Year Refi Now/Possible", ["refiNow", "refiPossible"], false),
  ...government({
    group: "FHA Full Doc",
    sheet: "FHA Full Doc Pricing",
    program: "standard",
    programProvider: "fha",
    standard: { ending: "", years: [30, 25, 20, 15] },
    jumbo: { ending: "j", years: [30, 25, 15] },
  }),
  ...government({
    group: "FHA Streamline",
    sheet: "FHA Streamline Pricing",
    program: "fhaStreamline",
    programProvider: "fha",
    headingName: "FHA SL",
    standard: { ending: "sl", years: [30, 25, 20, 15] },
    jumbo: { ending: "sj", years: [30, 25, 20, 15] },
  }),
  ...government({
    group: "FHA Credit Qualifying Streamline",
    sheet: "FHA CQ Streamline Pricing",
    program: "fhaCreditQualifyingStreamline",
    programProvider: "fha",
    headingName: "FHA SL",
    standard: { ending: "cs", years: [30, 25, 20, 15] },
    jumbo: { ending: "cj", years: [30, 25, 20, 15] },
  }),
  ...government({
    group: "VA Full Doc",
    sheet: "VA Full Doc Pricing",
    program: "standard",
    programProvider: "va",
    standard: { ending: "", years: [30, 25, 20, 15] },
    jumbo: { ending: "j", years: [30, 25, 15] },
  }),
  ...government({
    group: "VA IRRRL",
    sheet: "WS IRRRL Price & Govy LLPAs",
    program: "vaIrrrl",
    programProvider: "va",
    standard: { ending: "s", years: [30, 25, 15] },
    jumbo: { ending: "sj", years: [30, 25, 15] },
  }),
  ...government({
    group: "VA Credit Qualifying IRRRL",
    sheet: "WS IRRRL CQ Price & Govy LLPAs",
    program: "vaCreditQualifyingIrrrl",
    programProvider: "va",
    headingName: "VA IRRRL",
    standard: { ending: "cs", years: [30, 25, 15] },
    jumbo: { ending: "cj", years: [30, 25, 15] },
  }),
  titled({ ...JUMBO, ...fixed(30), key: "rjt30", name: "30 Year Jumbo Smart", programs: ["jumboSmart"] }),
  titled({ ...JUMBO, ...fixed(15), key: "rjt15", name: "15 Year Jumbo Smart", programs: ["jumboSmart"] }),
  titled({ ...JUMBO, ...arm(7), key: "rjt76", name: "7/6 Jumbo Smart", programs: ["jumboSmart"] }),
  titled({ ...JUMBO, ...fixed(30), key: "sjt30", name: "Super Jumbo 2M+", programs: ["superJumbo"] }),
  titled({ ...NON_QM, ...fixed(30), key: "nqt30", name: "30 Year Non-QM" }),
  titled({ ...NON_QM, ...fixed(40), key: "nit40", name: "40 Year Non-QM Interest Only", interestOnly: true }),
  titled({ ...DSCR, ...fixed(30), key: "dt30", name: "30 Year DSCR" }),
  titled({ ...DSCR, ...fixed(40), key: "dit40", name: "40 Year DSCR Interest Only", interestOnly: true }),
];

/**
 * A row's own `interestOnly` wins over the default because it is spread later; `a30hb` gets code
 * `A30HB`. Home equity loans have no code, so their products carry no `sourceCode`.
 */
export const ROCKET_PRODUCT_SPECS: readonly RocketProductSpec[] = [
  ...ROWS.map((row) => ({ interestOnly: false, ...row, code: row.key.toUpperCase() })),
  homeEquity(30),
  homeEquity(20, "homeEquityBuyup20"),
  homeEquity(15),
  homeEquity(10),
];
