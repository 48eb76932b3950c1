import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Skeleton } from "@velto/ui/components/skeleton";
import { Timestamp } from "@velto/ui/components/timestamp";
import { Fragment, Suspense } from "react";
import { loanPath } from "@/app/loan/loan-path";
import { personName } from "@/app/loan/person-name";
import { NotesEditor } from "@/components/editors/notes-editor";
import { copyText } from "@/lib/copy-text";
import { useFastQuery } from "@/lib/data/queries";
import { Link } from "@/lib/navigation/link";
import { ActivityLog, ActivityLogSkeleton } from "../activity/activity-log";
import { DetailsPanel } from "../details/details-panel";
import { SequenceRunsPanel, SequenceRunsPanelSkeleton } from "../sequences/sequence-runs-panel";
import { LoanOverview } from "./loan-overview";
import { LoanNotesSkeleton, LoanSummaryActionsSkeleton } from "./loan-overview-skeleton";
import { LoanSummaryActions } from "./loan-summary-actions";

export function LoanPageClient({ loanKey }: { loanKey: string }) {
  return (
    <LoanOverview
      identifier={<LoanIdentifier loanKey={loanKey} />}
      name={
        <Suspense fallback={<Skeleton>Unnamed Borrower</Skeleton>}>
          <LoanName loanKey={loanKey} />
        </Suspense>
      }
      created={
        <Suspense fallback={<Skeleton>5 days ago</Skeleton>}>
          <LoanCreated />
        </Suspense>
      }
      notes={<NotesEditor documentId={loanKey} syncApi={api.loanNotes} loading={<LoanNotesSkeleton />} />}
      actions={
        <Suspense fallback={<LoanSummaryActionsSkeleton />}>
          <LoanSummaryActions />
        </Suspense>
      }
      activity={
        <Suspense fallback={<ActivityLogSkeleton />}>
          <ActivityLog loanKey={loanKey} />
        </Suspense>
      }
      details={<DetailsPanel loanKey={loanKey} />}
      sequences={
        <Suspense fallback={<SequenceRunsPanelSkeleton />}>
          <SequenceRunsPanel loanKey={loanKey} />
        </Suspense>
      }
    />
  );
}

function LoanIdentifier({ loanKey }: { loanKey: string }) {
  const copied = { type: "success", description: "Loan ID copied to clipboard" };
  return (
    <Button variant="ghost" size="xs" className="-ml-2" onClick={() => void copyText(loanKey, { copied })}>
      {loanKey}
    </Button>
  );
}

function LoanName({ loanKey }: { loanKey: string }) {
  const { primaryPerson, secondaryPerson } = useFastQuery(api.loans.workspace);
  if (!primaryPerson) return "Unnamed Borrower";
  return [primaryPerson, secondaryPerson].map((person, index) => {
    if (!person) return null;
    const name = personName({ firstName: person.firstName, lastName: person.lastName });
    return (
      <Fragment key={person._id}>
        {index > 0 && <span className="text-muted-foreground"> &amp; </span>}
        <Link href={loanPath(loanKey, "borrowers", person._id)} title={name}>
          {name}
        </Link>
      </Fragment>
    );
  });
}

function LoanCreated() {
  const { loan } = useFastQuery(api.loans.workspace);
  return <Timestamp date={loan.receivedAt} />;
}
