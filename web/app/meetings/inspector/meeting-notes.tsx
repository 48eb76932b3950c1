import { renderToReactElement } from "@tiptap/static-renderer/pm/react";
import { getEditorKit } from "@velto/editor/editor-kit";
import { readMarkdown } from "@velto/editor/read-markdown";
import { isFormattable } from "@velto/ui/lib/text/formattable";
import { useMemo } from "react";
import { UserMention } from "@/components/editors/user-mention";
import { UserMentionBadge } from "@/components/editors/user-mention-badge";
import { Link } from "@/lib/navigation/link";
import { useMemberPreferences } from "@/lib/rights/use-member-preferences";
import "@velto/editor/components/editor.css";

/** Notes about a meeting, written by people or taken from a calendar. Shown as text, never as HTML. */
export function MeetingNotes({ markdown }: { markdown: string }) {
  const enableEmoticons = useMemberPreferences()?.convertEmoticons !== false;
  const notes = useMemo(() => {
    if (!isFormattable(markdown)) return <p className="whitespace-pre-wrap">{markdown}</p>;
    const extensions = [...getEditorKit({ enableEmoticons }), UserMention];
    return renderToReactElement({
      extensions,
      content: readMarkdown(markdown, extensions),
      options: {
        nodeMapping: { mention: ({ node }) => <UserMentionBadge attrs={node.attrs} /> },
        markMapping: {
          link: ({ mark, children }) => {
            const href = String(mark.attrs["href"] ?? "");
            // Calendar entries may hold text by strangers: only web and mail addresses become links.
            if (!/^(https?:|mailto:)/i.test(href)) return <span>{children}</span>;
            return (
              <Link href={href} prefetch={false}>
                {children}
              </Link>
            );
          },
        },
      },
    });
  }, [markdown, enableEmoticons]);
  return <div className="rich-text rich-text-document wrap-anywhere select-text">{notes}</div>;
}
