import { mergeAttributes } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer, ReactRenderer } from "@tiptap/react";
import type { SuggestionOptions } from "@tiptap/suggestion";
import { Mention } from "@velto/editor/mention";
import { preloadable } from "@/lib/data/preloadable";
import { UserMentionBadge } from "./user-mention-badge";
import { userMentionBadgeClassName } from "./user-mention-colors";
import {
  type MentionAttributes,
  type MentionItem,
  type MentionListKeys,
  UserMentionList,
  type UserMentionListProps,
} from "./user-mention-list";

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

function renderSuggestions(): ReturnType<NonNullable<SuggestionOptions<MentionItem, MentionAttributes>["render"]>> {
  let list: ReactRenderer<MentionListKeys, UserMentionListProps> | undefined;
  let unmount: (() => void) | undefined;
  const close = () => {
    unmount?.();
    list?.destroy();
    list = unmount = undefined;
  };
  return {
    onStart(props) {
      const { items, command, editor } = props;
      list = new ReactRenderer(UserMentionList, { editor, props: { items, command, editor }, className: "z-50" });
      unmount = props.mount(list.element);
    },
    onUpdate: ({ items, command, editor }) => list?.updateProps({ items, command, editor }),
    onExit: close,
    onKeyDown({ event }) {
      if (event.key !== "Escape") return list?.ref?.onKeyDown({ event }) ?? false;
      close();
      return true;
    },
  };
}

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
      render: renderSuggestions,
    },
  ],
});
