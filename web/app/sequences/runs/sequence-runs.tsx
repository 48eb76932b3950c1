import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { Suspense } from "react";
import type { Enroll, EnrollmentAttempt } from "../data/use-enrollments";
import { EnrollmentAttempts } from "./enrollment-attempts";
import { RunBoundary } from "./run-boundary";
import { RunDetail } from "./run-detail";
import { RunList, SequenceRunsLoading } from "./run-list";

interface SequenceRunsProps {
  sequenceId: string;
  attempts: readonly EnrollmentAttempt[];
  enroll: Enroll;
  selectedRunId: string | undefined;
  onSelectRun: (runId: string | undefined) => void;
}

/** The loans that go or went through a sequence, and one of them in detail. */
export function SequenceRuns({ sequenceId, attempts, enroll, selectedRunId, onSelectRun }: SequenceRunsProps) {
  return (
    <div className="grid min-h-0 flex-1 max-lg:grid-rows-2 lg:grid-cols-2">
      <AppScrollable className="gap-4 p-5">
        <EnrollmentAttempts {...{ attempts, enroll, onSelectRun }} />
        <RunBoundary label="Couldn't Load Runs">
          <Suspense fallback={<SequenceRunsLoading />}>
            <RunList {...{ sequenceId, selectedRunId, onSelectRun }} showEmpty={attempts.length === 0} />
          </Suspense>
        </RunBoundary>
      </AppScrollable>
      <AppScrollable className="p-5 max-lg:border-t lg:border-s">
        {selectedRunId ? (
          <RunBoundary key={selectedRunId} label="Couldn't Load Run">
            <Suspense fallback={<SequenceRunsLoading />}>
              <RunDetail runId={selectedRunId} onClose={() => onSelectRun(undefined)} />
            </Suspense>
          </RunBoundary>
        ) : (
          <p className="text-muted-foreground">Select a run.</p>
        )}
      </AppScrollable>
    </div>
  );
}
