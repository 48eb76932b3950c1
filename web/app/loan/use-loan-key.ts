import { useParams } from "@/lib/navigation/router-context";

/** The loan of the current page, as its address writes it. */
export function useLoanKey(): { loanKey: string } {
  const { loanKey } = useParams();
  if (typeof loanKey !== "string") throw new Error("useLoanKey must be called from within a loan route.");
  return { loanKey };
}
