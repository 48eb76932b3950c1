import { mergeAttributes } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import { Mention } from "@velto/editor/mention";
import { preloadable } from "@/lib/data/preloadable";
import { renderSuggestions } from "./suggestion-list";
import { UserMentionBadge } from "./user-mention-badge";
import { userMentionBadgeClassName } from "./user-mention-colors";
import { type MentionItem, UserMentionList } from "./user-mention-list";

const SAMPLES: MentionItem[] = [
  { id: "1", name: "Avery Lindqvist" },
  { id: "2", name: "Noor Castellan" },
  { id: "3", name: "Theo Marchetti" },
];

export const UserMentionView = preloadable(function UserMentionView({ node }: Pick<NodeViewProps, "node">) {
  return (
    <NodeViewWrapper as="span" contentEditable={false}>
      <UserMentionBadge attrs={node.attrs} />
    </NodeViewWrapper>
  );
});

/** Members in the text of notes. */
export const UserMention = Mention.extend({ addNodeView: () => ReactNodeViewRenderer(UserMentionView) }).configure({
  deleteTriggerWithBackspace: true,
  renderHTML: ({ node, options, suggestion }) => [
    "a",
    mergeAttributes({ href: `/members/${String(node.attrs.id ?? "")}` }, options.HTMLAttributes),
    `${suggestion?.char ?? "@"}${String(node.attrs.label ?? node.attrs.id)}`,
  ],
  suggestions: [
    {
      decorationClass: `${userMentionBadgeClassName} box-decoration-clone`,
      decorationEmptyClass: "after:content-['\\00a0']",
      initialItems: SAMPLES,
      items: () => SAMPLES,
      render: renderSuggestions(UserMentionList),
    },
  ],
});
