import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { CreditRequest, Finding } from "./pending-requests";

/** Shows an order at the top of its loan's cached list. */
export function insertPendingCreditRequest(
  store: OptimisticLocalStore,
  { loanKey }: { loanKey: string },
  row: CreditRequest,
): void {
  const member = store.getQuery(api.organizationMemberships.getSelf, {});
  const list = store.getQuery(api.loanCreditRequests.list, { loanKey });
  if (!list || (member && member.orgId !== row.orgId)) return;
  store.setQuery(api.loanCreditRequests.list, { loanKey }, { ...list, requests: [row, ...list.requests] });
}

/** Shows a run at the top of the cached lists of its scenario. */
export function insertPendingFindings(store: OptimisticLocalStore, loanKey: string, rows: readonly Finding[]): void {
  const options = store
    .getAllQueries(api.loanFindings.options)
    .find(({ args, value }) => args.loanKey === loanKey && value?.scenarioId);
  const scenarioId = options?.value?.scenarioId;
  const shown = rows.filter((row) => row.scenarioId === scenarioId);
  if (!scenarioId || shown.length === 0) return;
  for (const { args, value } of store.getAllQueries(api.loanFindings.list)) {
    const isFirstPage = args.loanKey === loanKey && args.paginationOpts.cursor === null;
    if (value && isFirstPage && (args.scenarioId ?? scenarioId) === scenarioId)
      store.setQuery(api.loanFindings.list, args, { ...value, page: [...shown, ...value.page] });
  }
}
