import { mergeAttributes } from "@tiptap/core";
import { Mention } from "@tiptap/extension-mention";
import { Plugin } from "@tiptap/pm/state";
import { ReactNodeViewRenderer } from "@tiptap/react";
import { findSuggestionMatch } from "@tiptap/suggestion";
import { filterTemplateTagFields, type TemplateTagField } from "@velto/definitions/template-tags";
import { renderSuggestions } from "../suggestion-list";
import { userMentionBadgeVariants } from "../user-mention-colors";
import { type TemplateTagAttributes, TemplateTagList } from "./template-tag-list";
import { TemplateTagView } from "./template-tag-view";

const attribute = (name: string, initial: string | null) => ({
  default: initial,
  parseHTML: (element: HTMLElement) => element.getAttribute(`data-${name}`) ?? initial,
  renderHTML: ({ [name]: value }: Record<string, unknown>) =>
    typeof value === "string" ? { [`data-${name}`]: value } : {},
});

/** A badge is inserted with a space behind it, which a comma replaces: "Dear Camila,". */
const tightPunctuation = new Plugin({
  props: {
    handleTextInput({ state, dispatch }, from, to, text) {
      const { parent, parentOffset } = state.doc.resolve(from);
      const isAfterBadge = parentOffset > 1 && parent.childBefore(parentOffset - 1).node?.type.name === "templateTag";
      if (from !== to || !/^[,.;:!?)]$/.test(text) || !isAfterBadge) return false;
      if (parent.textBetween(parentOffset - 1, parentOffset) !== " ") return false;
      dispatch(state.tr.insertText(text, from - 1, from));
      return true;
    },
  },
});

const namesField = (query: string) => /^\S/.test(query) && filterTemplateTagFields(query).length > 0;

/** A field of the loan in a message, filled in when the message is sent. */
export const TemplateTag = Mention.extend({
  name: "templateTag",
  addAttributes() {
    return {
      ...this.parent?.(),
      fallback: attribute("fallback", ""),
      source: attribute("source", "appWithRelations"),
      path: attribute("path", null),
      format: attribute("format", "text"),
    };
  },
  addNodeView: () => ReactNodeViewRenderer(TemplateTagView),
  addProseMirrorPlugins() {
    return [...(this.parent?.() ?? []), tightPunctuation];
  },
}).configure({
  deleteTriggerWithBackspace: true,
  renderText: ({ node }) => `{{${String(node.attrs.id)}}}`,
  renderHTML: ({ node, options }) => [
    "span",
    mergeAttributes({ class: userMentionBadgeVariants("blue") }, options.HTMLAttributes),
    String(node.attrs.label ?? node.attrs.id),
  ],
  suggestion: {
    char: "@",
    // Most fields have two words, so spaces are allowed. Text that begins with a space, as in "@ 5 pm", names no field.
    allowSpaces: true,
    findSuggestionMatch: (trigger) => {
      const match = findSuggestionMatch(trigger);
      const isText = match && /\s/.test(match.query) && !namesField(match.query);
      return isText ? null : match;
    },
    items: ({ query }) => filterTemplateTagFields(query),
    render: renderSuggestions<TemplateTagField, TemplateTagAttributes>(TemplateTagList),
  },
});
