import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import type { ReactNode } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { Link } from "@/lib/navigation/link";
import { loanPath } from "../loan-path";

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
    <Empty>
      <EmptyHeader>
        <EmptyTitle>Borrower Removed</EmptyTitle>
        <EmptyDescription>This person is no longer on the loan.</EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" render={<Link href={loanPath(loanKey)} />}>
          Back to Summary
        </Button>
      </EmptyContent>
    </Empty>
  );
}
