import { parseAsString } from "nuqs";
import { createSearchParamsCache } from "@/lib/navigation/search-params";

export const productsSearchParams = { q: parseAsString.withDefault("") };
export const productsSearchParamsCache = createSearchParamsCache(productsSearchParams);

/** What the list is asked for, by the text in the address. */
export const productsRequest = (q: string) => (q.trim() ? { searchQuery: q.trim() } : {});
