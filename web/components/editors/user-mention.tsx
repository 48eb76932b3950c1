/*
 * Offers members while someone types a mention, and defines how a chosen one looks. The typed text
 * goes through a search of the members already in the cache to the suggestion list. A mention then
 * has two forms: a badge in the live editor, and a link in the HTML that the editor writes.
 */
import { mergeAttributes } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from "@tiptap/react";
import { api } from "@velto/backend/convex/_generated/api";
import { Mention } from "@velto/editor/mention";
import { bestNamesFirst } from "@velto/ui/lib/menus/best-first";
import { holdsTyped } from "@velto/utils/search-text";
import { preloadable } from "@/lib/data/preloadable";
import { cachedResult } from "@/lib/data/query-client";
import { memberName } from "@/lib/names/member-name";
import { renderSuggestions } from "./suggestion-list";
import { UserMentionBadge } from "./user-mention-badge";
import { userMentionBadgeClassName } from "./user-mention-colors";
import { type MentionItem, UserMentionList } from "./user-mention-list";

/** The list shows no more members than this. */
const MOST = 8;

/** Colleagues whose name contains the typed text. Pages with notes have loaded all members already. */
function colleagues(typed: string): MentionItem[] {
  // Reads the cache without waiting; if nothing has been loaded, the list is simply empty.
  const members = cachedResult(api.organizationMemberships.list, {}) ?? [];
  const named = members.filter((member) => !member.isRemoved && holdsTyped([memberName(member)], typed));
  // Ordering comes before the cut, so that with more than eight matches the first in that order
  // stay.
  return bestNamesFirst(named, typed, memberName)
    .slice(0, MOST)
    .map((member) => ({ id: member._id, name: memberName(member) }));
}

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
