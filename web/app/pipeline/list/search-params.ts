import { parseLoanTableDisplay } from "@velto/loan/views/display";
import { activeLoanFilters, parseLoanFilters } from "@velto/loan/views/filters";
import { createParser, createSerializer } from "nuqs";
import { createSearchParamsCache } from "@/lib/navigation/search-params";

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const sameJson = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** A list's filters in its address: all of them, or none when one can't be used. */
export const loanFiltersParser = createParser({
  parse: (text) => parseLoanFilters(readJson(text)),
  serialize: (filters) => JSON.stringify(filters),
  eq: sameJson,
}).withDefault([]);

/** Grouping and order of a list in its address. */
export const loanDisplayParser = createParser({
  parse: (text) => parseLoanTableDisplay(readJson(text)),
  serialize: (display) => JSON.stringify(display),
  eq: sameJson,
});

/** What every loan list keeps in its address. */
export const myLoansSearchParams = { display: loanDisplayParser, filters: loanFiltersParser };
export const myLoansSearchParamsCache = createSearchParamsCache(myLoansSearchParams);
export const serializeMyLoansSearchParams = createSerializer(myLoansSearchParams);

export { activeLoanFilters as getActiveLoanFilters };
