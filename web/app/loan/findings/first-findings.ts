import { api } from "@velto/backend/convex/_generated/api";
import { queryPreload } from "@/lib/data/preloads";

/** What the table and the inspector beside it begin with: one read for both. */
export const firstFindings = (loanKey: string) => [
  queryPreload(api.loanFindings.options, { loanKey }),
  queryPreload(api.loanFindings.list, { loanKey, paginationOpts: { cursor: null, numItems: 40 } }),
];
