import type { Extensions, JSONContent } from "@tiptap/core";
import { ReactNodeViewRenderer } from "@tiptap/react";
import { getTemplateTagField, toTemplateTagAttrs } from "@velto/definitions/template-tags";
import { plainTextContent } from "@velto/editor/plain-text";
import { TemplatePopover } from "./template-popover";
import { TemplateTag } from "./template-tag";
import { MissingValueView } from "./template-tag-view";

/** Fields in a text for one borrower: what nothing is known for stands as a badge, whose panel takes the missing words. */
export const templateTextExtensions: Extensions = [
  TemplateTag.extend({
    addProseMirrorPlugins: () => [],
    addNodeView: () => ReactNodeViewRenderer(MissingValueView),
  }).configure({
    renderText: ({ node }) => String(node.attrs.fallback || `{{${String(node.attrs.id)}}}`),
  }),
  TemplatePopover,
];

function withBadges(node: JSONContent): JSONContent[] {
  if (node.content) return [{ ...node, content: node.content.flatMap(withBadges) }];
  const pieces = node.text?.split(/(\{\{[^{}]+\}\})/).filter(Boolean);
  if (!pieces) return [node];
  return pieces.map((text) => {
    const field = /^\{\{.*\}\}$/.test(text) ? getTemplateTagField(text.slice(2, -2)) : undefined;
    return field ? { type: "templateTag", attrs: toTemplateTagAttrs(field) } : { type: "text", text };
  });
}

/** One paragraph for each line, with badges for the fields that it names. */
export const templateTextContent = (text: string): JSONContent => withBadges(plainTextContent(text))[0]!;
