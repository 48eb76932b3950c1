import { mergeAttributes } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import { api } from "@velto/backend/convex/_generated/api";
import { Mention } from "@velto/editor/mention";
import { preloadable } from "@/lib/data/preloadable";
import { cachedResult } from "@/lib/data/query-client";
import { memberName } from "@/lib/names/member-name";
import { isStaff } from "@/lib/rights/is-staff";
import { renderSuggestions } from "./suggestion-list";
import { UserMentionBadge } from "./user-mention-badge";
import { userMentionBadgeClassName } from "./user-mention-colors";
import { type MentionItem, UserMentionList } from "./user-mention-list";

/** As many as stand below the text without scrolling. */
const MOST = 8;

/** Colleagues with a name, first or last, that begins as typed. The frame of every screen keeps the list live. */
const colleagues = (typed: string): MentionItem[] =>
  (cachedResult(api.organizationMemberships.list, {}) ?? [])
    .filter(isStaff)
    .map((member) => ({ id: member._id, name: memberName(member) || member.user.email, imageUrl: member.user.image }))
    .filter(({ name }) => ` ${name}`.toLowerCase().includes(` ${typed.toLowerCase()}`))
    .toSorted((a, b) => a.name.localeCompare(b.name))
    .slice(0, MOST);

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
      items: ({ query }) => colleagues(query),
      render: renderSuggestions(UserMentionList),
    },
  ],
});
