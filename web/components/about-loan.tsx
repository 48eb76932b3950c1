import { api } from "@velto/backend/convex/_generated/api";
import type { ReactNode } from "react";
import { useQuery } from "@/lib/data/queries";
import { Link } from "@/lib/navigation/link";

interface AboutLoanProps {
  /** Somebody is on one loan. */
  contactId?: string | undefined;
  /** What it is about, where nobody is known. */
  loanId?: string | undefined;
  children: ReactNode;
}

/** The name at the top of a text, mail, task or meeting: it leads to the loan, for whoever may open that. */
export function AboutLoan({ contactId, loanId, children }: AboutLoanProps) {
  const loanKey = useQuery(api.loans.keyAbout, contactId || loanId ? { contactId, loanId } : "skip");
  if (!loanKey) return children;
  return (
    <Link
      href={`/loans/${encodeURIComponent(loanKey)}`}
      title={`Open ${loanKey}`}
      className="underline decoration-foreground/25 underline-offset-2 hover:decoration-foreground"
    >
      {children}
    </Link>
  );
}
