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
  // New functions would create a new setter with each rendering, and render every component that receives it.
  const access = useMemo<Pick<AdapterInterface, "getSearchParamsSnapshot" | "updateUrl">>(
    () => ({
      getSearchParamsSnapshot: () => new URLSearchParams(writeSearch(router.state().location.search)),
      updateUrl: (next, { history }) =>
        router.changeSearch(parseSearch(next.toString()), { replace: history === "replace" }),
    }),
    [router],
  );
  // A change that is still waiting when the member opens another page belongs to the old page.
  return { ...access, searchParams, pathname };
});

/** Reads typed values out of the search that a page component receives. */
export function createSearchParamsCache<Parsers extends ParserMap>(parsers: Parsers) {
  const load = createLoader(parsers);
  return { parse: (search: SearchRecord = {}) => load(writeSearch(search)) };
}
