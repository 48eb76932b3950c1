import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { missingFacts } from "@velto/mismo/missing-facts";
import { type Mismo34Loan, parseMismo34Loan } from "@velto/mismo/mismo-34-loan";
import type { LoanFile } from "@velto/mismo/write-loan";
import { inOrder } from "@velto/mismo/write-xml";

// What the stand-ins of agencies and loan systems do with a loan file: they take it as strictly as the real ones.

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

/** Elements that the standard wants in another order, and words that it doesn't know. */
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
      const value = element[name];
      const isUnknown =
        typeof value === "string" && VALUES[name] && !VALUES[name].includes(value) && !OWN_VALUES.has(value);
      return isUnknown ? [`${path}/${name} has an unknown value.`] : faultsIn(value, `${path}/${name}`);
    }),
  ];
}

/** Relationships that lead from or to nothing. */
function looseEnds(xml: string): string[] {
  const labels = new Set([...xml.matchAll(/ xlink:label="([^"]*)"/g)].map(([, label]) => label));
  const ends = [...xml.matchAll(/ xlink:(?:from|to)="([^"]*)"/g)].map(([, label]) => label!);
  return [...new Set(ends)].filter((end) => !labels.has(end)).map((end) => `Nothing is labelled ${end}.`);
}

interface Judged {
  loan: Mismo34Loan;
  /** Why the file is refused, in sentences. */
  faults: string[];
}

/** Reads a file that was handed over. */
export function judgeLoanFile(xml: string): Judged {
  const { data: loan, source } = parseMismo34Loan(xml);
  const { loanSetup, subjectProperty } = loan;
  const terms: [name: string, value: unknown][] = [
    ["loan amount", loanSetup.loanAmount],
    ["note rate", loanSetup.interestRate],
    ["term", loanSetup.termInMonths],
    ["purpose", loanSetup.refiOrPurchase],
    ["program", loanSetup.programProvider],
    ["occupancy", subjectProperty?.usageType],
    ["property value", subjectProperty?.estimatedValue ?? subjectProperty?.purchasePrice],
    ["number of units", subjectProperty?.numberOfUnits],
  ];
  const missing = terms.flatMap(([name, value]) => (value ? [] : name));
  return {
    loan,
    faults: [
      ...faultsIn(source.MESSAGE),
      ...looseEnds(xml),
      ...(missing.length > 0 ? [`The loan's ${missing.join(", ")} is missing.`] : []),
      ...missingFacts(loan as LoanFile).map(({ name, facts }) => `${name}: ${facts.join(", ")} is missing.`),
    ],
  };
}
