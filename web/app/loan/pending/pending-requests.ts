import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { createPendingEntries } from "@/lib/data/pending-entries";

export type CreditRequest = FunctionReturnType<typeof api.loanCreditRequests.list>["requests"][number];
export type Finding = FunctionReturnType<typeof api.loanFindings.list>["page"][number];

/** Rows that were ordered but aren't in the live list yet. They stand at its top from the press on. */
export function createPendingRequests<Row extends { _id: string }>() {
  const entries = createPendingEntries<{ key: string; row: Row; serverId?: string }>();
  return {
    add: (rows: readonly Row[]) => entries.add(rows.map((row) => ({ key: row._id, row }))),
    confirm: (id: string, serverId: string) => entries.change(id, { serverId }),
    remove: entries.remove,
    /** The live rows with those on top that are still to arrive in them. */
    useRows(rows: readonly Row[], matches: (row: Row) => boolean): Row[] {
      const waiting = entries.useWaiting(rows).map(({ row }) => row);
      // A cached list may hold the same row while the order is on its way.
      return [...waiting.filter((row) => matches(row) && !rows.some(({ _id }) => _id === row._id)), ...rows];
    },
  };
}

export const pendingCreditRequests = createPendingRequests<CreditRequest>();
export const pendingFindingsRequests = createPendingRequests<Finding>();
