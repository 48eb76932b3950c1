import { parseAsString } from "nuqs";
import { createSearchParamsCache } from "@/lib/navigation/search-params";

export const marginRulesSearchParams = { q: parseAsString.withDefault("") };
export const marginRulesSearchParamsCache = createSearchParamsCache(marginRulesSearchParams);

/** What the list is asked for, by the text in the address. */
export const marginRulesRequest = (q: string) => (q.trim() ? { searchQuery: q.trim() } : {});
