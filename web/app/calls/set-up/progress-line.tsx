import { Button } from "@velto/ui/components/button";
import type { OnboardingStatus } from "./step-texts";

interface ProgressProps {
  result: OnboardingStatus;
  pending: boolean;
  onRetry: () => void;
}

/** Tells below the steps what is happening now, while the set-up waits for no answer. */
export function Progress({ result, pending, onRetry }: ProgressProps) {
  const { status, mode, pendingInput, registrations, canManage } = result;
  if (status === "failed" && !pendingInput?.correction) {
    return (
      <div className="flex flex-col items-start gap-3">
        <p role="alert">Setup needs attention. Your saved resources are preserved.</p>
        {canManage && (
          <Button loading={pending} onClick={onRetry}>
            Retry Failed Step
          </Button>
        )}
      </div>
    );
  }
  if (status === "canceled") return <output>Setup was canceled. Contact support to resume.</output>;
  if (status === "completed") {
    return (
      <output className="flex flex-col gap-1">
        <span>
          {mode === "mock"
            ? "Your test registration is complete."
            : "Your voice registrations and both texting campaigns have been submitted for review."}
        </span>
        <span className="text-muted-foreground">
          Texting becomes available after carrier approval. Automation texting also needs its own phone number.
        </span>
      </output>
    );
  }
  if (pendingInput) return null;
  const isReviewed = registrations["brand"] !== undefined && registrations["brand"].status !== "APPROVED";
  return (
    <output className="text-muted-foreground">
      {isReviewed
        ? "Waiting for brand review. You can leave this page and return later."
        : "Setup is continuing. You can leave this page and return later."}
    </output>
  );
}
