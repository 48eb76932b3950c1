import { api } from "@velto/backend/convex/_generated/api";
import type { ReactNode } from "react";
import { useQuery } from "@/lib/data/queries";
import { Link } from "@/lib/navigation/link";

interface AboutLoanProps {
  /** The contact whom the record is about. A contact belongs to one loan. */
  contactId?: string | undefined;
  /** The loan that the record is about, if no contact is known. */
  loanId?: string | undefined;
  children: ReactNode;
}

/** The name at the top of a text, mail, task or meeting. It links to the loan for members who may open that loan. */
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
