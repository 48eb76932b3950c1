import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import type { ReactNode } from "react";
import { ErrorBoundary, type FallbackProps } from "react-error-boundary";
import { BackendError } from "@/lib/data/readable-error";
import { forgetFailures } from "@/lib/data/query-client";
import { locationHref } from "@/lib/navigation/location";
import { useLocation } from "@/lib/navigation/router-context";

/**
 * A list that can't be shown leaves its controls in place: a filter that the backend refuses is taken out there, and
 * that brings the list back.
 */
export function LoanListBoundary({ children }: { children?: ReactNode }) {
  const address = locationHref(useLocation());
  return (
    <ErrorBoundary resetKeys={[address]} onReset={forgetFailures} FallbackComponent={ListFailure}>
      {children}
    </ErrorBoundary>
  );
}

function ListFailure({ error, resetErrorBoundary }: FallbackProps) {
  return (
    <Empty role="alert">
      <EmptyHeader>
        <EmptyTitle>Couldn't Show Loans</EmptyTitle>
        <EmptyDescription>
          {error instanceof BackendError ? error.message : "Try loading the list again."}
        </EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" onClick={resetErrorBoundary}>
          Try Again
        </Button>
      </EmptyContent>
    </Empty>
  );
}
