import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import { queryClient, queryOptions } from "@/lib/data/query-client";

/** What a screen reads of the backend. Only what the test is about needs to be given. */
export function answer<Read extends FunctionReference<"query">>(query: Read, args: object, result: unknown): void {
  const { queryKey } = queryOptions(query, args as FunctionArgs<Read>);
  queryClient.setQueryData(queryKey, result as FunctionReturnType<Read>);
}
