import { api } from "@velto/backend/convex/_generated/api";
import type { ReactNode } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { GoneFromLoan } from "../gone-from-loan";

interface StillOnLoanProps {
  loanKey: string;
  /** As the address names the person. */
  personId: string;
  children?: ReactNode;
}

/** A colleague may remove the borrower whose page is open: what the member types there would be lost. */
export function StillOnLoan({ loanKey, personId, children }: StillOnLoanProps) {
  const { people } = useFastQuery(api.loans.workspace, { loanKey });
  if (people.some(({ _id, legacyBorrowerId }) => _id === personId || legacyBorrowerId === personId)) return children;
  return (
    <GoneFromLoan loanKey={loanKey} title="Borrower Removed" description="This person is no longer on the loan." />
  );
}
