import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import { type ReactNode, useState } from "react";
import { ErrorBoundary } from "react-error-boundary";
import { isLost, useRecoveries } from "@/lib/data/query-client";
import { Link } from "@/lib/navigation/link";

interface LoanBoundaryProps {
  loanKey: string;
  /** Says nothing: the page beside it does. */
  isQuiet?: boolean;
  children?: ReactNode;
}

/**
 * When a loan goes to another officer while it is open, everything that shows it closes at once. Other failures pass.
 */
export function LoanBoundary({ loanKey, isQuiet = false, children }: LoanBoundaryProps) {
  return (
    <ErrorBoundary
      resetKeys={[loanKey, useRecoveries()]}
      fallbackRender={({ error }) => <HandedOver {...{ error, loanKey, isQuiet }} />}
    >
      {children}
    </ErrorBoundary>
  );
}

function HandedOver({ error, loanKey, isQuiet }: LoanBoundaryProps & { error: unknown }) {
  // Once the loan is back, this is drawn a last time.
  const [isHandedOver] = useState(() => isLost(api.loans.workspace, { loanKey }));
  if (!isHandedOver) throw error;
  if (isQuiet) return null;
  return (
    <Empty role="alert">
      <EmptyHeader>
        <EmptyTitle>Loan Handed Over</EmptyTitle>
        <EmptyDescription>This loan is no longer assigned to you.</EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" render={<Link href="/my-loans" />}>
          Back to My Loans
        </Button>
      </EmptyContent>
    </Empty>
  );
}
