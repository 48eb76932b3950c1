import { type StateCode, stateNames, states } from "@velto/definitions/us-states";
import { addCalendarDays, isCalendarDate } from "@velto/utils/calendar-date";

/** Commas count only where they part thousands: "3,50" isn't 350. */
const NUMBER = /^-?(?:\d+|\d{1,3}(?:,\d{3})+)?(?:\.\d+)?$/;

/** An amount or a count as people write it, "$450K" among others, or nothing. */
export function readNumber(value: string | number): number | undefined {
  if (typeof value === "number") return Number.isFinite(value) ? value : undefined;
  const plain = value.replace(/^\s*USD|USD\s*$|[$\s]/gi, "");
  const [, text = plain, unit = ""] = /^(.*\d)([km])$/i.exec(plain) ?? [];
  if (!/\d/.test(text) || !NUMBER.test(text)) return undefined;
  const number = Number(text.replaceAll(",", ""));
  // A fraction of a thousand has no exact product: 1.005 thousand is 1004.9999999999999.
  return unit ? Math.round(number * (unit.toLowerCase() === "k" ? 1000 : 1_000_000)) : number;
}

/** No mortgage runs for 30 months: such a number counts years. */
const YEARS = new Set([10, 15, 20, 25, 30, 40]);

/** The months of a loan, also from "360 months", "30", "30 years" and "30 yr fixed". */
export function readTerm(value: string | number): number | undefined {
  const [, number, unit = ""] = /^\s*(\d{1,3})[\s-]*(years?|yrs?|months?|mos?)\b/i.exec(String(value)) ?? [];
  const count = number === undefined ? readNumber(value) : Number(number);
  return count !== undefined && (/^y/i.test(unit) || YEARS.has(count)) ? count * 12 : count;
}

/** Spreadsheets take ZIP codes for numbers: "02138" has become "2138", or "2138.0" on its way through other programs. */
export const readZip = (text: string): string =>
  text.replace(/^(\d+)\.0$/, "$1").replace(/^\d{3,4}(?=$|-?\d{4}$)/, (digits) => digits.padStart(5, "0"));

/** The states' abbreviations in newspapers and older forms, without dots and blanks. */
const SHORT_STATES: Readonly<Record<string, StateCode | undefined>> = {
  ...{ ala: "al", ariz: "az", ark: "ar", cal: "ca", calif: "ca", colo: "co", conn: "ct", del: "de", fla: "fl" },
  ...{ ill: "il", ind: "in", kan: "ks", kans: "ks", mass: "ma", mich: "mi", minn: "mn", miss: "ms", mont: "mt" },
  ...{ neb: "ne", nebr: "ne", nev: "nv", nmex: "nm", ndak: "nd", okla: "ok", ore: "or", oreg: "or", penn: "pa" },
  ...{ penna: "pa", sdak: "sd", tenn: "tn", tex: "tx", wash: "wa", washingtondc: "dc", wva: "wv", wis: "wi" },
  ...{ wisc: "wi", wyo: "wy" },
};

const codesByName = new Map<string, StateCode>(
  states.flatMap((code) => [
    [code, code],
    [stateNames[code].toLowerCase().replaceAll(" ", ""), code],
  ]),
);

/** A state by its code or name, also from "Mass." and "D.C.". */
export function readState(text: string): StateCode | undefined {
  const letters = text.toLowerCase().replaceAll(/[^a-z]/g, "");
  return codesByName.get(letters) ?? (Object.hasOwn(SHORT_STATES, letters) ? SHORT_STATES[letters] : undefined);
}

const SUFFIX = /^(?:jr|sr|ii|iii|iv|md|phd|esq)\b/i;
/** Before a whole name: nobody wants to be greeted with "Hi Mr.". */
const TITLE = /^(?:mr|mrs|ms|miss|dr)\b\.? (?!and )(?=[^\s&+]+ \S)/i;

/**
 * First and last name of a cell that holds both, also of "Smith, John". A couple, as in "John & Mary Smith", stays together:
 * nobody is lost, and a letter begins with both.
 */
export function splitFullName(text: string): [first: string, last: string] {
  const [, last = "", given = "", suffix = ""] =
    /^([^,]+),\s*([^,]+?)(,\s*(?:jr|sr|i{2,3}|iv)\.?)?$/i.exec(text.trim()) ?? [];
  const inOrder = (given && !SUFFIX.test(given) ? `${given} ${last}${suffix}` : text).trim().replace(/\s+/g, " ");
  const [, first = "", others = ""] = /^(\S+ (?:&|\+|and) \S+|\S+)(?: (.*))?$/i.exec(inOrder.replace(TITLE, "")) ?? [];
  return [first, others];
}

const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
const monthNumber = (name: string) => MONTHS.indexOf(name.slice(0, 3).toLowerCase()) + 1;

/** Nobody who was born in 2010 or later applies for a loan yet. */
const fullYear = (year: string) => (year.length === 4 ? year : Number(year) < 10 ? `20${year}` : `19${year}`);

const DATES: readonly [RegExp, (parts: string[]) => [year: string, month: number, day: number]][] = [
  // No month is 19 or 20: a text that ends in such a year doesn't begin with one.
  [/^(\d\d)(\d\d)((?:19|20)\d\d)$/, ([month, day, year = ""]) => [year, Number(month), Number(day)]],
  [
    /^(\d{4})(?:[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ].*)?|(\d\d)(\d\d))$/,
    ([year = "", month, day, plainMonth, plainDay]) => [year, Number(month ?? plainMonth), Number(day ?? plainDay)],
  ],
  [
    /^(\d{1,2})[-/.](\d{1,2})[-/.](\d{4}|\d{2})(?:\s.*)?$/,
    ([first, second, year = ""]) =>
      Number(first) > 12 ? [year, Number(second), Number(first)] : [year, Number(first), Number(second)],
  ],
  [
    /^([a-z]{3,9})\.? (\d{1,2})(?:st|nd|rd|th)?,? (\d{4})$/i,
    ([month = "", day, year = ""]) => [year, monthNumber(month), Number(day)],
  ],
  [
    /^(\d{1,2})[ -]([a-z]{3,9})\.?[ -](\d{4}|\d{2})$/i,
    ([day, month = "", year = ""]) => [year, monthNumber(month), Number(day)],
  ],
];

/** Spreadsheets count days from here, and save the count where a column isn't formatted as dates. */
const FIRST_DAY = "1899-12-30";

/** A date of birth as YYYY-MM-DD, from its own parts: no time zone moves it. Undefined for an invalid date. */
export function readDate(value: string): string {
  const text = value.trim().replace(/\s+/g, " ");
  if (/^[1-4]\d{4}$/.test(text)) return addCalendarDays(FIRST_DAY, Number(text));
  for (const [pattern, partsOf] of DATES) {
    const found = pattern.exec(text);
    if (!found) continue;
    const [year, month, day] = partsOf(found.slice(1));
    const date = `${fullYear(year)}-${String(month).padStart(2, "0")}-${String(day).padStart(2, "0")}`;
    return isCalendarDate(date) ? date : "";
  }
  return "";
}
