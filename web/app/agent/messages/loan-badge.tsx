import { loanMentionLabel } from "../chat/chat-text";

/** A loan within a text: its key in even letters, then its borrower. */
export function LoanBadgeText({ attrs }: { attrs: Record<string, unknown> | undefined }) {
  const { loanKey, name } = loanMentionLabel(attrs);
  return (
    <>
      <span className="font-mono">{loanKey}</span>
      {name && ` ${name}`}
    </>
  );
}
