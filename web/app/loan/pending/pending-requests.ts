import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useSyncExternalStore } from "react";

export type CreditRequest = FunctionReturnType<typeof api.loanCreditRequests.list>["requests"][number];
export type Finding = FunctionReturnType<typeof api.loanFindings.list>["page"][number];

interface Entry<Row> {
  row: Row;
  /** The stored row, once the backend has made it. */
  serverId?: string;
}

/**
 * Rows that were ordered but aren't in the live list yet. They stand at its top from the press on, whatever page the
 * order was given from, and go as soon as the list holds the stored row.
 */
export function createPendingRequests<Row extends { _id: string }>() {
  let entries: readonly Entry<Row>[] = [];
  const listeners = new Set<() => void>();
  const change = (next: readonly Entry<Row>[]) => {
    entries = next;
    for (const listener of listeners) listener();
  };
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  const remove = (ids: readonly string[]) => {
    const rest = entries.filter(({ row }) => !ids.includes(row._id));
    if (rest.length < entries.length) change(rest);
  };
  return {
    add: (rows: readonly Row[]) => change([...rows.map((row) => ({ row })), ...entries]),
    confirm: (id: string, serverId: string) =>
      change(entries.map((entry) => (entry.row._id === id ? { ...entry, serverId } : entry))),
    remove,
    /** The live rows with those on top that are still to arrive in them. */
    useRows(rows: readonly Row[], matches: (row: Row) => boolean): Row[] {
      const pending = useSyncExternalStore(subscribe, () => entries);
      const isListed = (id: string | undefined) => id !== undefined && rows.some(({ _id }) => _id === id);
      useEffect(() => {
        const arrived = pending.filter(({ serverId }) => rows.some(({ _id }) => _id === serverId));
        remove(arrived.map(({ row }) => row._id));
      }, [pending, rows]);
      const waiting = pending.filter(({ row, serverId }) => matches(row) && !isListed(row._id) && !isListed(serverId));
      return [...waiting.map(({ row }) => row), ...rows];
    },
  };
}

export const pendingCreditRequests = createPendingRequests<CreditRequest>();
export const pendingFindingsRequests = createPendingRequests<Finding>();
