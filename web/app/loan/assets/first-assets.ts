import { api } from "@velto/backend/convex/_generated/api";
import type { LoanRoute } from "@velto/loan/loan-key";
import { queryPreload } from "@/lib/data/preloads";

const PAGE_SIZE = 40;

/** What the table and the inspector beside it begin with: one read for both. */
export const firstAssets = (route: LoanRoute) =>
  queryPreload(api.loanAssets.list, { ...route, paginationOpts: { cursor: null, numItems: PAGE_SIZE } });
