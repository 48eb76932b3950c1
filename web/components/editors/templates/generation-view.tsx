import type { JSONContent } from "@tiptap/core";
import { type NodeViewProps, NodeViewWrapper } from "@tiptap/react";
import { BubbleMenu } from "@velto/editor/components/bubble-menu";
import { Editor } from "@velto/editor/components/editor";
import { SparklesTwo16 } from "@velto/ui/components/icons/16px/sparkles-two";
import { Textarea } from "@velto/ui/components/textarea";
import { useState } from "react";
import { InsertTemplateTag } from "./insert-template-tag";
import { emptyPrompt, getPromptLabel, promptExtensions } from "./prompt";
import { BadgeField, TemplateBadge } from "./template-badge";
import { TemplateContent } from "./template-content";

/** A passage that is still to be written. Its panel holds the instructions, and the text for when nobody can write it. */
export function GenerationView({ node, updateAttributes, editor, getPos }: NodeViewProps) {
  const { prompt = emptyPrompt, fallback } = node.attrs as { prompt?: JSONContent; fallback: string };
  return (
    <NodeViewWrapper as="span" contentEditable={false}>
      <TemplateBadge
        {...{ editor, getPos }}
        color="purple"
        name="Edit Generation"
        title="Generation"
        className="w-96"
        badge={
          <>
            <SparklesTwo16 className="size-3 shrink-0" />
            <span className="truncate">{getPromptLabel(prompt)}</span>
          </>
        }
      >
        <BadgeField title="Prompt">
          <PromptEditor prompt={prompt} onChange={(next) => updateAttributes({ prompt: next })} />
        </BadgeField>
        <BadgeField title="Fallback">
          <Textarea
            aria-label="Generation Fallback"
            placeholder="Text to use if generation is unavailable…"
            rows={3}
            defaultValue={fallback}
            onChange={({ currentTarget }) => updateAttributes({ fallback: currentTarget.value })}
          />
        </BadgeField>
      </TemplateBadge>
    </NodeViewWrapper>
  );
}

function PromptEditor({ prompt, onChange }: { prompt: JSONContent; onChange: (prompt: JSONContent) => void }) {
  const [first] = useState(prompt);
  return (
    <div className="w-full rounded-lg border border-input shadow-xs focus-within:ring-2 focus-within:ring-ring/50 dark:bg-input/32">
      <Editor
        unstyled
        aria-label="Generation Prompt"
        placeholder="Describe what to write…"
        extensions={promptExtensions}
        content={first}
        contentClassName="max-h-48 min-h-20 overflow-y-auto px-3 py-2"
        onUpdate={({ editor }) => onChange(editor.getJSON())}
      >
        <TemplateContent content={prompt} />
        <div className="flex px-1 pb-1">
          <InsertTemplateTag />
        </div>
        <BubbleMenu />
      </Editor>
    </div>
  );
}
