import { Tip, TipPopup } from "@velto/ui/components/tip";
import { NewLoanCallButton } from "@/app/calls/entry/loan-call-button";
import { VoiceEnabled } from "@/lib/voice/voice-enabled";
import { loanActionsTooltipHandle } from "../entry/loan-actions-tooltip-handle";

/** The ways to reach the borrower from any page of the loan. */
export function LoanCommunicationActions({ loanKey }: { loanKey: string }) {
  return (
    <div role="group" aria-label="Communicate with borrower" className="ml-auto flex shrink-0 items-center gap-1">
      <VoiceEnabled>
        <NewLoanCallButton key={loanKey} loanKey={loanKey} />
      </VoiceEnabled>
      <Tip handle={loanActionsTooltipHandle}>{({ payload }) => <TipPopup side="bottom">{payload}</TipPopup>}</Tip>
    </div>
  );
}
