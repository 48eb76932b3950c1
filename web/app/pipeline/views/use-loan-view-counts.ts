import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { type LoanListScope, scopeArguments } from "@/app/pipeline/list/scope";
import { useSettledArguments } from "@/app/pipeline/list/use-settled-arguments";

/** Live totals of a scope's lists, whatever their filters. */
export function useLoanViewCounts({ nowTimestamp, ...scope }: LoanListScope & { nowTimestamp?: number }) {
  const wanted = { ...scopeArguments(scope), ...(nowTimestamp !== undefined && { nowTimestamp }) };
  return useFastQuery(api.loans.counts, useSettledArguments(api.loans.counts, wanted));
}
