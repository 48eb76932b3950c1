import type { Doc, Id } from "../../_generated/dataModel";
import { seal, unseal } from "../files/seal";

type TaxNumber = NonNullable<Doc<"loanPeople">["taxpayerIdentifier"]>;

/** Of the taxpayer numbers that begin with 9, where no Social Security number does. */
const ITIN = /^9\d\d(?:5\d|6[0-5]|7\d|8[0-8]|9[0-24-9])\d{4}$/;

/** The number itself tells its kind: some investors lend only to borrowers with a Social Security number. */
export function sealedTaxNumber(value: string, orgId: Id<"organizations">, type?: TaxNumber["type"]): TaxNumber {
  const isItin = ITIN.test(value.replaceAll(/[\s-]/g, ""));
  return { type: type ?? (isItin ? "ITIN" : "SSN"), valueSealed: seal(value, orgId) };
}

/** How the log and questions call it, whichever kind it is. */
export const TAX_NUMBER = "Social Security number";

/** One that can't be read, since its key is lost, is as good as none: it can be entered anew. */
export function openTaxNumber({ taxpayerIdentifier: sealed, orgId }: Doc<"loanPeople">) {
  try {
    return sealed && { type: sealed.type, value: unseal(sealed.valueSealed, orgId) };
  } catch {
    return undefined;
  }
}

/** The number is stored letter by letter as it is typed: half of it could be a stranger's. */
export function isWhole(number: TaxNumber | undefined, orgId: Id<"organizations">): number is TaxNumber {
  if (!number) return false;
  try {
    return /^\d{9}$/.test(unseal(number.valueSealed, orgId).replaceAll(/[\s-]/g, ""));
  } catch {
    return false;
  }
}
