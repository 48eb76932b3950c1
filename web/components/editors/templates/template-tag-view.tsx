import { type NodeViewProps, NodeViewWrapper } from "@tiptap/react";
import { toTemplateTagAttrs } from "@velto/definitions/template-tags";
import { Input } from "@velto/ui/components/input";
import type { TemplateTagAttributes } from "./template-tag-list";
import { BadgeField, TemplateBadge } from "./template-badge";
import { TemplateTagPicker } from "./template-tag-picker";

/** A field of the loan in a text. Its panel changes the field, and the text used for loans without a value. */
export function TemplateTagView({ node, updateAttributes, editor, getPos }: NodeViewProps) {
  const { id, label, fallback } = node.attrs as Partial<TemplateTagAttributes>;
  const text = label || id || "Template Tag";
  return (
    <NodeViewWrapper as="span" contentEditable={false}>
      <TemplateBadge {...{ editor, getPos }} color="blue" name={`Edit ${text}`} title="Template Tag" badge={text}>
        <BadgeField title="Variable">
          <TemplateTagPicker
            {...(id && { value: id })}
            onChange={(field) => {
              const { fallback: _own, ...attributes } = toTemplateTagAttrs(field);
              updateAttributes(attributes);
            }}
          />
        </BadgeField>
        <BadgeField title="Fallback">
          <Input
            aria-label="Tag Fallback"
            placeholder="e.g. there"
            defaultValue={fallback}
            onValueChange={(next) => updateAttributes({ fallback: next })}
          />
        </BadgeField>
      </TemplateBadge>
    </NodeViewWrapper>
  );
}
