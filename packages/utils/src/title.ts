/** Always written in capitals, whatever their case in the text. */
export const PRESERVED_ACRONYMS: ReadonlySet<string> = new Set([
  "AI",
  "API",
  "APR",
  "ARM",
  "CRM",
  "DTI",
  "DU",
  "FHA",
  "FICO",
  "FNM",
  "FNMA",
  "HELOC",
  "HOA",
  "HTML",
  "JSON",
  "LLC",
  "LOS",
  "LTV",
  "MFA",
  "MISMO",
  "MLS",
  "PDF",
  "REO",
  "SMS",
  "SSN",
  "UI",
  "URL",
  "US",
  "USA",
  "USDA",
  "VA",
  "XML",
  "IVR",
  "POS",
  "PPE",
  "AUS",
]);

/** Short capitalised words that are no acronyms. */
export const NON_ACRONYMS: ReadonlySet<string> = new Set([
  "NEW",
  "PRE",
  "POST",
  "DOCS",
  "BACK",
  "GO",
  "OUT",
  "IN",
  "ID",
  "IMB",
]);

/** A run of non-blanks from its first to its last letter or digit; punctuation at its ends stays outside. */
const WORD = /[\p{L}\p{N}](?:\S*[\p{L}\p{N}])?/gu;

/** Display text of an identifier, code or name: "loan_officer" reads "Loan Officer", "FHA LOAN" reads "FHA Loan". */
export function title(text?: string | null): string {
  const phrase = (text ?? "").replaceAll("_", " ");
  const words = phrase.match(WORD) ?? [];
  const isAllCapitals = words.length > 1 && /[A-Z]/.test(phrase) && !/[a-z]/.test(phrase);
  return phrase.replace(WORD, (word) => titleWord(word, isAllCapitals));
}

function titleWord(word: string, isAllCapitals: boolean): string {
  const letters = word.replace(/[^A-Za-z0-9]/g, "").toUpperCase();
  if (PRESERVED_ACRONYMS.has(letters)) return letters;
  const capitals = capitalsOf(word);
  // In a phrase all in capitals they say nothing: "CREDIT PULLED" has no acronym, but "W2 FORM" has one.
  if (isAllCapitals && capitals.length > 1 && !/[0-9]/.test(capitals)) return capitalize(word);
  return isAcronym(word) ? word : capitalize(word);
}

/** Several capitals or digits that are few enough, or hold a digit, and are no common word. */
export function isAcronym(word: string): boolean {
  const capitals = capitalsOf(word);
  if (capitals.length < 2 || NON_ACRONYMS.has(capitals)) return false;
  return /[0-9]/.test(capitals) || capitals.length <= 4;
}

function capitalsOf(word: string): string {
  return word.replace(/[^A-Z0-9]/g, "");
}

function capitalize(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();
}

/** The words of an identifier: "checkingAccount" reads "checking Account", "HELOCLoan" reads "HELOC Loan". */
export function splitTitle(text?: string | null): string {
  return (text ?? "")
    .replaceAll("_", " ")
    .replace(/([A-Z]+)([A-Z][a-z])/g, "$1 $2")
    .replace(/([a-z])([A-Z])/g, "$1 $2")
    .replace(/\s+/g, " ")
    .trim();
}

/** A stored word or name as screens show it: "CheckingAccount" reads "Checking Account". */
export const titleWords = (code?: string | null): string => title(splitTitle(code));
