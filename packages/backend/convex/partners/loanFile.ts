import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { ACCOUNT_KINDS, DEBT_KINDS, LIENS } from "@velto/mismo/agency-kinds";
import { ELEMENTS } from "@velto/mismo/elements";
import { missingFacts } from "@velto/mismo/missing-facts";
import { type Mismo34Loan, parseMismo34Loan } from "@velto/mismo/mismo-34-loan";
import { type LoanFile, writeMismo34Loan } from "@velto/mismo/write-loan";
import { inOrder } from "@velto/mismo/write-xml";
import { RuleError } from "@velto/utils/rule-error";
import type { ExportedLoan } from "./arive";

// Checks a loan file for the stand-ins of agencies and loan systems, as strictly as the real ones do.

type Source = ReturnType<typeof parseMismo34Loan>["source"];
type Content = Source[string];

const VALUES: Readonly<Record<string, readonly string[]>> = Object.fromEntries(
  Object.entries(mismo).map(([name, type]) => [
    name.replace(/Base$/, "Type"),
    valuesOf(type as typeof mismo.AssetBase),
  ]),
);
/** The agencies' own value for people who choose both. */
const OWN_VALUES = new Set(["ApplicantSelectedBothMaleAndFemale"]);

/** Elements that the standard doesn't have or wants in another order, and values that it doesn't know. */
function faultsIn(element: Content, path = ""): string[] {
  if (Array.isArray(element)) return element.flatMap((item) => faultsIn(item, path));
  if (typeof element !== "object") return [];
  const names = Object.keys(element).filter(
    (name) => /^[A-Z]/.test(name) && !/^(?:LoanRoleType|MISMOReference)/.test(name),
  );
  const misplaced = names.find((name, index) => index > 0 && inOrder(names[index - 1]!, name) > 0);
  return [
    ...(misplaced ? [`${path}/${misplaced} stands in the wrong place.`] : []),
    ...names.flatMap((name) => {
      if (!ELEMENTS.has(name)) return [`${path}/${name} isn't part of the standard.`];
      const value = element[name];
      const isUnknown =
        typeof value === "string" && VALUES[name] && !VALUES[name].includes(value) && !OWN_VALUES.has(value);
      return isUnknown ? [`${path}/${name} has an unknown value.`] : faultsIn(value, `${path}/${name}`);
    }),
  ];
}

/** Relationships whose ends don't exist. */
function looseEnds(xml: string): string[] {
  const labels = new Set([...xml.matchAll(/ xlink:label="([^"]*)"/g)].map(([, label]) => label));
  const ends = [...xml.matchAll(/ xlink:(?:from|to)="([^"]*)"/g)].map(([, label]) => label!);
  return [...new Set(ends)].filter((end) => !labels.has(end)).map((end) => `Nothing is labelled ${end}.`);
}

const OWNERS = "GreaterThanOrEqualTo25Percent";

/** What an agency's service requires in a file beside what members are asked for. */
function unstated(
  { assets, borrowers, debts, properties, relatedLoans, loanSetup }: Mismo34Loan,
  xml: string,
): string[] {
  const jobs = borrowers.flatMap(({ employers }) => employers).filter(({ status }) => status === "Current");
  const isKnown =
    (kinds: readonly string[]) => (item: { type?: string | undefined; typeOtherDescription?: string | undefined }) =>
      kinds.includes(item.type ?? "") && (item.type !== "Other" || item.typeOtherDescription !== undefined);
  const isOwned = ({ borrowerLabels }: { borrowerLabels: string[] }) => borrowerLabels.length > 0;
  const facts: [name: string, isStated: unknown][] = [
    ["version of the format", xml.includes("<AboutVersionIdentifier>")],
    ["name of the system", xml.includes("<LoanOriginationSystemName>")],
    ["foreign income", jobs.every((job) => job.isForeignIncome !== undefined)],
    ["seasonal income", jobs.every((job) => job.isSeasonalIncome !== undefined)],
    ["share of a business", jobs.every((job) => !job.isSelfEmployment || job.ownershipInterestType)],
    [
      "income of a business",
      jobs.every((job) => job.ownershipInterestType !== OWNERS || job.monthlyIncomeAmount !== undefined),
    ],
    ["kind of an account", assets.every(isKnown(ACCOUNT_KINDS))],
    ["owner of an account", assets.every(isOwned)],
    [
      "account of a gift",
      assets.every((gift) => gift.type !== "GiftOfCash" || gift.includedInAssetAccount !== undefined),
    ],
    ["kind of a debt", debts.every(isKnown(DEBT_KINDS))],
    ["owner of a debt", debts.every(isOwned)],
    [
      "taxes in a mortgage's payment",
      debts.every(({ type = "", paymentIncludesTaxesInsurance: has }) => !LIENS.includes(type) || has !== undefined),
    ],
    [
      "refinanced home among the real estate",
      loanSetup.loanPurposeType === "Purchase" || properties.some((house) => house.isSubjectProperty),
    ],
    ["source of a second loan", relatedLoans.every(({ originationFunds = [] }) => originationFunds[0]?.sourceType)],
  ];
  return facts.flatMap(([name, isStated]) => (isStated ? [] : `The ${name} is missing.`));
}

interface Judged {
  loan: Mismo34Loan;
  /** Why no system takes the file, in sentences. */
  faults: string[];
  /** What an agency misses in the file. */
  missing: string[];
}

/** Checks a file that was handed over. */
export function judgeLoanFile(xml: string): Judged {
  const { data: loan, source } = parseMismo34Loan(xml);
  return {
    loan,
    faults: [...faultsIn(source.MESSAGE), ...looseEnds(xml)],
    missing: [
      ...unstated(loan, xml),
      ...missingFacts(loan as LoanFile).map(({ place, facts }) => `${place}: ${facts.join(", ")} is missing.`),
    ],
  };
}

/** Gives a loan its number, as loan systems do. A borrower called "Fail" is refused. */
export function takeLoanFile({ loanKey, numberThere, loanFile }: ExportedLoan, prefix: string): string {
  const { loan, faults } = judgeLoanFile(loanFile);
  if (faults.length > 0) throw new RuleError(`it can't read the file: ${faults.join(" ")}`);
  if (loan.borrowers.some(({ contact }) => /fail/i.test(contact.fullName))) throw new RuleError("it refused the loan");
  return numberThere ?? `${prefix}-${loanKey.replace(/^.*-0*/, "")}`;
}

/** An application that was made in the loan system. Any number has one, except those that begin with a zero. */
export function playedLoanFile(number: string): string | null {
  if (!/^[A-Z-]*[1-9]\d*$/i.test(number)) return null;
  const borrower = { label: "BORROWER_1", home: { city: "Columbus", state: "oh", zip: "43215" } };
  return writeMismo34Loan({
    borrowers: [
      {
        sourceLabel: borrower.label,
        contact: {
          firstName: "Idris",
          lastName: "Fenwick",
          dateOfBirth: "1986-09-14",
          email: "idris.fenwick@example.com",
          phones: { mobile: "6145550170" },
          ssn: "900458812",
        },
        maritalStatus: "unmarried",
        citizenshipResidencyType: "USCitizen",
        residences: [
          {
            ...borrower.home,
            streetAddress: "61 Linden Row",
            residencyType: "Current",
            residencyBasisType: "Rent",
            residencyDurationMonths: 26,
            monthlyExpenseAmount: 1450,
          },
        ],
        employers: [
          { sourceLabel: "EMPLOYER_1", fullName: "Millrace Print", status: "Current", startDate: "2019-04-01" },
        ],
        incomes: [
          {
            sourceLabel: "INCOME_1",
            employerLabel: "EMPLOYER_1",
            employmentIncomeIndicator: true,
            incomeType: "Base",
            monthlyTotalAmount: 7400,
          },
        ],
      },
    ],
    loanOfficer: {
      fullName: "Caleb Ostrander",
      email: "caleb@tallowbridge.example",
      company: "Tallowbridge Home Loans",
    },
    assets: [
      {
        sourceLabel: "ASSET_1",
        type: "SavingsAccount",
        holderName: "Harborlight Bank",
        amount: 92_000,
        borrowerLabels: [borrower.label],
      },
    ],
    subjectProperty: {
      ...borrower.home,
      streetAddress: "418 Larkmoor Way",
      county: "Franklin",
      numberOfUnits: 1,
      usageType: "PrimaryResidence",
      estimatedValue: 350_000,
      purchasePrice: 350_000,
    },
    loanSetup: {
      loanIdentifiers: [{ type: "LenderLoan", value: number }],
      refiOrPurchase: "purchase",
      programProvider: "conventional",
      lienPriorityType: "FirstLien",
      loanAmount: 280_000,
      interestRate: 6.5,
      amortizationType: "Fixed",
      termInMonths: 360,
      amortizationTermInMonths: 360,
    },
  });
}
