import { Skeleton } from "@velto/ui/components/skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { LoanOverview } from "./loan-overview";

export const LoanOverviewSkeleton = preloadable(function LoanOverviewSkeleton() {
  return (
    <LoanOverview
      identifier={<Skeleton>ABC-001</Skeleton>}
      name={<Skeleton>Unnamed Borrower</Skeleton>}
      created={<Skeleton>5 days ago</Skeleton>}
    />
  );
});
