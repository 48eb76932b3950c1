import { Skeleton } from "@velto/ui/components/skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { ActivityLogSkeleton } from "../activity/activity-log";
import { DetailsPanel } from "../details/details-panel";
import { SequenceRunsPanelSkeleton } from "../sequences/sequence-runs-panel";
import { LoanOverview } from "./loan-overview";

export const LoanOverviewSkeleton = preloadable(function LoanOverviewSkeleton() {
  return (
    <LoanOverview
      identifier={<Skeleton>ABC-001</Skeleton>}
      name={<Skeleton>Unnamed Borrower</Skeleton>}
      created={<Skeleton>5 days ago</Skeleton>}
      notes={<LoanNotesSkeleton />}
      actions={<LoanSummaryActionsSkeleton />}
      activity={<ActivityLogSkeleton />}
      details={<DetailsPanel />}
      sequences={<SequenceRunsPanelSkeleton />}
    />
  );
});

export function LoanNotesSkeleton() {
  return <Skeleton>Something about this loan that everybody should know</Skeleton>;
}

export function LoanSummaryActionsSkeleton() {
  return (
    <div className="flex h-7 items-center gap-4">
      {["Application", "Active", "Nora Castellan", "Virginia", "Website"].map((text) => (
        <Skeleton key={text}>{text}</Skeleton>
      ))}
    </div>
  );
}
