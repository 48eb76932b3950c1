import { useQuery as useCachedQuery } from "@tanstack/react-query";
import type { FunctionArgs } from "convex/server";
import { useState } from "react";
import { type Query, queryOptions } from "@/lib/data/query-client";

/**
 * The newest arguments whose result has arrived. A screen that reads with them goes on showing what it has until it can
 * show what was asked for, instead of emptying itself in between.
 */
export function useSettledArguments<Read extends Query>(query: Read, wanted: FunctionArgs<Read>): FunctionArgs<Read> {
  const [settled, setSettled] = useState(wanted);
  const isWaiting = JSON.stringify(settled) !== JSON.stringify(wanted);
  const { status } = useCachedQuery(queryOptions(query, isWaiting ? wanted : "skip"));
  // A failure settles too: the reader of the query reports it.
  const hasArrived = isWaiting && status !== "pending";
  if (hasArrived) setSettled(wanted);
  return hasArrived ? wanted : settled;
}
