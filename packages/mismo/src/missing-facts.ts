import type { LoanFile } from "./write-loan";

type Borrower = NonNullable<LoanFile["borrowers"]>[number];

/** What the agencies judge nobody without. */
function missingOf({ contact = {}, residences = [], citizenshipResidencyType }: Borrower): string[] {
  const home = residences.find(({ residencyType }) => residencyType !== "Prior") ?? {};
  const facts: [name: string, isKnown: unknown][] = [
    ["Social Security number", contact.ssn || contact.itin],
    ["date of birth", contact.dateOfBirth],
    ["citizenship", citizenshipResidencyType],
    ["current address", home.streetAddress && home.city && home.state && home.zip],
    ["time at the current address", home.residencyDurationMonths !== undefined],
    ["housing (own or rent)", home.residencyBasisType],
  ];
  return facts.flatMap(([name, isKnown]) => (isKnown ? [] : name));
}

/** Each borrower who lacks something, with what it is. */
export const missingFacts = ({ borrowers = [] }: LoanFile): { name: string; facts: string[] }[] =>
  borrowers
    .map((borrower, index) => {
      const { firstName, lastName } = borrower.contact ?? {};
      return {
        name: [firstName, lastName].filter(Boolean).join(" ") || `Borrower ${index + 1}`,
        facts: missingOf(borrower),
      };
    })
    .filter(({ facts }) => facts.length > 0);
