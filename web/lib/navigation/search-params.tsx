import { type ParserMap, createLoader } from "nuqs";
import { unstable_createAdapterProvider as createAdapterProvider } from "nuqs/adapters/custom";
import { useContext, useMemo } from "react";
import { parseSearch, type SearchRecord, writeSearch } from "./location";
import { RouterContext, useLocation } from "./router-context";

/** Lets screens keep typed state in the address of the in-memory router. */
export const SearchParamsProvider = createAdapterProvider(() => {
  const router = useContext(RouterContext)!;
  const { search, pathname } = useLocation();
  const searchParams = useMemo(() => new URLSearchParams(writeSearch(search)), [search]);
  return {
    searchParams,
    // A change still waiting when the member moves on belongs to the page that was left.
    pathname,
    getSearchParamsSnapshot: () => new URLSearchParams(writeSearch(router.state().location.search)),
    updateUrl: (next, { history }) =>
      router.changeSearch(parseSearch(next.toString()), { replace: history === "replace" }),
  };
});

/** Reads typed values out of the search that a page component receives. */
export function createSearchParamsCache<Parsers extends ParserMap>(parsers: Parsers) {
  const load = createLoader(parsers);
  return { parse: (search: SearchRecord = {}) => load(writeSearch(search)) };
}
