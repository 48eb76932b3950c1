import { Badge } from "@velto/ui/components/badge";
import { Button } from "@velto/ui/components/button";
import { Timestamp } from "@velto/ui/components/timestamp";
import type { Enroll, EnrollmentAttempt } from "../data/use-enrollments";
import { RunItem } from "./run-item";

interface EnrollmentAttemptsProps {
  attempts: readonly EnrollmentAttempt[];
  enroll: Enroll;
}

/** Enrolments that haven't become runs yet. */
export function EnrollmentAttempts({ attempts, enroll }: EnrollmentAttemptsProps) {
  if (attempts.length === 0) return null;
  return (
    <ul aria-label="Enrollment Requests" className="divide-y">
      {attempts.map((attempt) => (
        <RunItem
          key={attempt.requestId}
          title={attempt.loanLabel}
          details={<Timestamp date={attempt.startedAt} />}
          note={
            attempt.kind === "failed" && (
              <p role="alert" className="text-xs text-destructive-foreground">
                {attempt.error}
              </p>
            )
          }
        >
          {attempt.kind === "pending" ? (
            <Badge>Enrolling</Badge>
          ) : (
            <>
              <Badge color="red">Failed</Badge>
              <Button variant="outline" size="xs" onClick={() => void enroll(attempt)}>
                Retry
              </Button>
            </>
          )}
        </RunItem>
      ))}
    </ul>
  );
}
