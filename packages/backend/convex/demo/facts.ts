/*
 * Derives the people, property, scenario, housing costs and dates of a demo loan from its table
 * entry and its line number. The functions write nothing; they return values for others to store.
 * Remainders of the line number pick among the variants, so equal input gives equal output, and
 * only the dates also depend on the given "now". Figures that appear in two places, such as the
 * yearly tax, come from one helper so that they agree.
 */
import { withoutAccents } from "@velto/utils/search-text";
import type { NewPerson } from "../lib/loan/loanPeople";
import type { NewProperty, NewScenario } from "../lib/loan/createLoan";
import type { LoanPatch } from "../lib/loan/loanCopies";
import type { DemoLoan, Program } from "./loanTable";

// Turns a line of the table into what the screens would have entered. Line numbers stand in for chance, so that every
// start gives the same organisation.

export const DAY = 86_400_000;

const STREETS = [
  "Larkfield Ave",
  "Copper Mill Rd",
  "Quarry Ln",
  "Old Orchard Way",
  "Tannery St",
  "Heron Ct",
  "Juniper Ter",
  "Saddle Ridge Dr",
  "Millrace Rd",
  "Beacon St",
  "Fernhill Ave",
  "Wharf St",
];

interface ProgramTerms {
  family: NonNullable<NewScenario["program"]>["family"];
  years: number;
  adjustable?: boolean;
}

/**
 * Homeready, jumbo and rental programs share the conventional family. Typing this as a Record
 * makes the compiler demand an entry for every Program.
 */
const PROGRAMS: Record<Program, ProgramTerms> = {
  conv30: { family: "conventional", years: 30 },
  conv20: { family: "conventional", years: 20 },
  conv15: { family: "conventional", years: 15 },
  arm7: { family: "conventional", years: 30, adjustable: true },
  homeready30: { family: "conventional", years: 30 },
  jumbo30: { family: "conventional", years: 30 },
  dscr30: { family: "conventional", years: 30 },
  fha30: { family: "fha", years: 30 },
  va30: { family: "va", years: 30 },
  usda30: { family: "usda", years: 30 },
};

/**
 * Rounded, because a product of floating-point dollars needn't be a whole number of cents.
 */
const cents = (dollars: number) => Math.round(dollars * 100);

type PropertyType = NonNullable<NewProperty["propertyType"]>;

function propertyTypeOf({ program }: DemoLoan, line: number): PropertyType {
  if (program === "dscr30") return "multiUnit";
  if (!/^(conv|arm)/.test(program)) return "singleFamily";
  if (line % 5 === 0) return "condo";
  return line % 7 === 0 ? "pud" : "singleFamily";
}

export function demoProperty(loan: DemoLoan, line: number): NewProperty {
  const [city, state, zip, county] = loan.place;
  const propertyType = propertyTypeOf(loan, line);
  const hasDues = propertyType === "condo" || propertyType === "pud";
  return {
    streetAddress: `${100 + 37 * line} ${STREETS[line % STREETS.length]}`,
    city,
    state,
    zip,
    county,
    propertyType,
    classification: propertyType === "multiUnit" ? { type: propertyType, unitCount: 2 } : undefined,
    usageType: loan.program === "dscr30" ? "Investment" : "PrimaryResidence",
    yearBuilt: String(1950 + (line % 75)),
    estimatedValue: loan.value,
    purchasePrice: loan.purpose === "P" ? loan.value : undefined,
    annualPropertyTaxes: yearlyTax(loan),
    annualHoi: 1600,
    annualHoa: hasDues ? 1800 : undefined,
    grossRentalIncome: loan.program === "dscr30" ? Math.round(loan.value * 0.0075) : undefined,
  };
}

/**
 * 1.1% of the value: 400,000 gives 4,400 a year.
 */
const yearlyTax = ({ value }: DemoLoan) => Math.round(value * 0.011);

/** Taxes and insurance of the loan file agree with those of its property. */
export function demoHousingCosts(loan: DemoLoan): NonNullable<LoanPatch["housingCosts"]> {
  // The insurance must equal annualHoi in demoProperty. payTaxesTwice later compares every field
  // listed here with the loan's, the nulls included, to tell whether somebody has changed the
  // costs.
  return {
    propertyTaxPaymentFrequency: "annual",
    annualPropertyTaxAmountCents: cents(yearlyTax(loan)),
    annualInsuranceAmountCents: cents(1600),
    insuranceProvider: null,
    insuranceRenewalDate: null,
  };
}

export function demoScenario(loan: DemoLoan, line: number): NewScenario {
  const { family, years, adjustable } = PROGRAMS[loan.program];
  const isRental = loan.program === "dscr30";
  return {
    purpose: purposeOf(loan),
    program: { family },
    baseLoanAmountCents: cents(loan.loan),
    purchasePriceAmountCents: loan.purpose === "P" ? cents(loan.value) : undefined,
    rate: {
      kind: adjustable ? "adjustable" : "fixed",
      noteRatePercent: loan.rate,
      firstRateChangeMonths: adjustable ? 84 : undefined,
    },
    proposedPropertyUsageType: { value: isRental ? "Investment" : "PrimaryResidence" },
    maturityTermMonths: years * 12,
    amortizationTermMonths: years * 12,
    escrowElection: line % 9 === 0 ? "none" : line % 6 === 0 ? "taxesOnly" : "all",
    qualification: {
      activeGse: "du",
      incomeMethod: isRental ? { kind: "dscr", denominator: "PITIA", rentAdjustmentPercent: 0 } : undefined,
    },
  };
}

function purposeOf({ purpose }: DemoLoan): NonNullable<NewScenario["purpose"]> {
  if (purpose === "P") return { kind: "purchase" };
  // Any purpose other than "P" or "C" is a refinance without cash out.
  return { kind: "refinance", cashOut: purpose === "C" ? "CashOut" : "NoCashOut" };
}

/** The last digits at which the played telephone company behaves in a special way. */
const SPECIAL_DIGITS: Record<string, string> = {
  "LAK-005": "0190",
  "LAK-011": "0191",
  "LAK-013": "0192",
  "LAK-019": "0193",
  "LAK-024": "0194",
  "LAK-028": "0195",
  "LAK-021": "0196",
};

/**
 * Reads either "First Last" or "First & First Last"; the ampersand must be the second word. All
 * remaining words form the last name, which a couple shares.
 */
export function demoBorrowers(loan: DemoLoan, line: number): NewPerson[] {
  const words = loan.borrowers.split(" ");
  const isCouple = words[1] === "&";
  const lastName = words.slice(isCouple ? 3 : 1).join(" ");
  const firstNames = isCouple ? [words[0]!, words[2]!] : [words[0]!];
  const digits = `01${String(line).padStart(2, "0")}`;
  // The second borrower gets another mail domain and area code, so the two never share an address
  // or number. Leads lack birth date and marital status, and only the first borrower of a VA loan
  // has served.
  return firstNames.map((firstName, index) => ({
    firstName,
    lastName,
    email: `${addressPart(firstName)}.${addressPart(lastName)}@example.${index === 0 ? "com" : "net"}`,
    mobilePhone: index === 0 ? `+1${loan.areaCode}555${SPECIAL_DIGITS[loan.key] ?? digits}` : `+1220555${digits}`,
    borrower: { borrowerPairId: `${loan.key}-1`, isPrimary: index === 0 },
    ...(loan.stage === "lead" ? {} : personalFacts(line, index, isCouple)),
    militaryServices:
      loan.program === "va30" && index === 0
        ? [{ status: { value: loan.job === "M" ? "ActiveDuty" : "Veteran" }, branch: { value: "Army" } }]
        : undefined,
  }));
}

/** "Łucja Wiśnicka" writes from lucja.wisnicka@…, "O'Callanan" from …ocallanan@…. */
export function addressPart(name: string): string {
  // Accents go first, otherwise the last step would delete the whole letter. Spaces vanish too,
  // while hyphens stay.
  return withoutAccents(name)
    .toLowerCase()
    .replace(/[^a-z-]/g, "");
}

function personalFacts(line: number, index: number, isCouple: boolean): Partial<NewPerson> {
  const month = String(1 + ((line * 5 + index) % 12)).padStart(2, "0");
  const day = String(1 + ((line * 11 + index * 3) % 28)).padStart(2, "0");
  const maritalStatus = isCouple ? "Married" : line % 8 === 0 ? "Separated" : "Unmarried";
  return {
    birthDate: `${1956 + ((line * 7 + index * 2) % 42)}-${month}-${day}`,
    maritalStatusType: { value: maritalStatus },
  };
}

/** Never a real number: those beginning with a nine aren't issued. */
export function demoTaxNumber(line: number, index: number): string {
  return `9${String((line * 13 + index) % 100).padStart(2, "0")}-45-6${String((line * 17 + index) % 1000).padStart(3, "0")}`;
}

/**
 * Loans absent from this table have no closing date.
 */
const CLOSED_DAYS_AGO: Record<string, number> = {
  "LAK-003": 2,
  "LAK-017": 6,
  "LAK-033": 9,
  "RIV-007": 13,
  "RIV-014": 18,
  "LAK-025": 23,
  "LAK-031": 28,
  "LAK-023": 35,
  "RIV-008": 57,
  "RIV-025": 80,
};

/** How long ago loans of a stage came in: the least number of days, and how many more are possible. */
const RECEIVED_DAYS_AGO = {
  lead: [0, 1],
  application: [15, 26],
  processing: [30, 31],
  underwriting: [40, 36],
  closing: [50, 31],
  postClosing: [45, 1],
} as const;

export function demoTimes(loan: DemoLoan, line: number, now: number) {
  const closedDays = CLOSED_DAYS_AGO[loan.key];
  const [least, spread] = RECEIVED_DAYS_AGO[loan.stage];
  const receivedDays = loan.stage === "lead" ? line / 3 : (closedDays ?? 0) + least + ((line * 7) % spread);
  const receivedAt = Math.round(now - receivedDays * DAY);
  const isNew = loan.milestone === "new";
  // The maximum keeps the contact from preceding the arrival: a lead that came in eight hours ago
  // would otherwise have been contacted days earlier.
  const lastContactedAt = isNew ? undefined : Math.max(receivedAt, officeTime(now, 1 + (line % 9), line));
  return {
    receivedAt,
    lastContactedAt,
    closedAt: closedDays === undefined ? undefined : officeTime(now, closedDays, line),
    stageSince: loan.stage === "lead" ? receivedAt : officeTime(now, closedDays ?? 1 + (line % 12), line),
    updatedAt: lastContactedAt ?? receivedAt,
  };
}

/** A time between nine and five in Columbus, the given number of days ago. */
function officeTime(now: number, daysAgo: number, line: number): number {
  const midnight = Math.floor(now / DAY) * DAY;
  return midnight - daysAgo * DAY + 14 * 3_600_000 + ((line * 37) % 480) * 60_000;
}
