import { Fragment } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { Link } from "@/lib/navigation/link";
import { chatEditorContent, loanMentionClassName, loanMentionLabel } from "../chat/chat-text";
import { LoanBadgeText } from "./loan-badge";

/** What the member wrote, with its loans as links. */
export const ChatUserText = preloadable(function ChatUserText({ text }: { text: string }) {
  const paragraphs = chatEditorContent(text).content ?? [];
  return (
    <span className="whitespace-pre-wrap">
      {paragraphs.map(({ content = [] }, line) => (
        <Fragment key={line}>
          {line > 0 && "\n"}
          {content.map((node, index) =>
            node.type === "text" ? (
              node.text
            ) : (
              <Link
                key={index}
                href={`/loans/${loanMentionLabel(node.attrs).loanKey}`}
                className={loanMentionClassName}
              >
                <LoanBadgeText attrs={node.attrs} />
              </Link>
            ),
          )}
        </Fragment>
      ))}
    </span>
  );
});
