import { type ParserMap, createLoader } from "nuqs";
import {
  type unstable_AdapterInterface as AdapterInterface,
  unstable_createAdapterProvider as createAdapterProvider,
} from "nuqs/adapters/custom";
import { useContext, useMemo } from "react";
import { parseSearch, type SearchRecord, writeSearch } from "./location";
import { RouterContext, useLocation } from "./router-context";

/** Lets screens keep typed state in the address of the in-memory router. */
export const SearchParamsProvider = createAdapterProvider(() => {
  const router = useContext(RouterContext)!;
  const { search, pathname } = useLocation();
  const searchParams = useMemo(() => new URLSearchParams(writeSearch(search)), [search]);
  // Other functions would make another setter with each drawing, and whatever is handed the setter would be drawn anew.
  const access = useMemo<Pick<AdapterInterface, "getSearchParamsSnapshot" | "updateUrl">>(
    () => ({
      getSearchParamsSnapshot: () => new URLSearchParams(writeSearch(router.state().location.search)),
      updateUrl: (next, { history }) =>
        router.changeSearch(parseSearch(next.toString()), { replace: history === "replace" }),
    }),
    [router],
  );
  // A change still waiting when the member moves on belongs to the page that was left.
  return { ...access, searchParams, pathname };
});

/** Reads typed values out of the search that a page component receives. */
export function createSearchParamsCache<Parsers extends ParserMap>(parsers: Parsers) {
  const load = createLoader(parsers);
  return { parse: (search: SearchRecord = {}) => load(writeSearch(search)) };
}
