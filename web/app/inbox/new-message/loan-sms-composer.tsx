import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import type { Recipient } from "../recipient";
import { NewSmsMessage } from "./new-sms-message";

interface LoanSmsComposerProps {
  loanKey: string;
  loanId: string;
  recipient: Recipient;
  onSent: () => void;
  onSendingChange: (sending: boolean) => void;
}

export function LoanSmsComposer({ recipient, ...message }: LoanSmsComposerProps) {
  const viewer = useFastQuery(api.sms.viewer, {});
  return <NewSmsMessage key={recipient.phoneNumber} viewer={viewer} initialRecipients={[recipient]} {...message} />;
}
