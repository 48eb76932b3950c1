import { type LoanFilter, MAXIMUM_FILTERS, parseLoanFilters } from "@velto/loan/views/filters";
import { LOCALE } from "@velto/utils/locale";

interface FilterFault {
  /** What is wrong, as a sentence. */
  message: string;
  /** The filters that can be used. */
  usable: LoanFilter[];
}

const nameOf = (filter: unknown): string =>
  typeof filter === "object" && filter !== null && "field" in filter && typeof filter.field === "string"
    ? `“${filter.field.slice(0, 40)}”`
    : "a filter without a field";

/** Why a list can't use the filters that somebody has put into its address; nothing when it can. */
export function findFilterFault(text: string): FilterFault | undefined {
  let input: unknown;
  try {
    input = JSON.parse(text);
  } catch {
    // Told below: this is no list either.
  }
  if (!Array.isArray(input)) return { message: "The filters in this address can't be read.", usable: [] };
  if (parseLoanFilters(input)) return undefined;
  const read = input.map((filter: unknown) => ({ filter, parsed: parseLoanFilters([filter]) }));
  const faulty = [...new Set(read.filter(({ parsed }) => !parsed).map(({ filter }) => nameOf(filter)))];
  const usable = read.flatMap(({ parsed }) => parsed ?? []).slice(0, MAXIMUM_FILTERS);
  if (faulty.length > 0) return { message: `Loans can't be filtered by ${listed(faulty)} like this.`, usable };
  return { message: `This address has ${input.length} filters, and a list takes ${MAXIMUM_FILTERS}.`, usable };
}

function listed(names: string[]): string {
  const shown = names.length > 3 ? [...names.slice(0, 2), `${names.length - 2} more`] : names;
  return new Intl.ListFormat(LOCALE).format(shown);
}
