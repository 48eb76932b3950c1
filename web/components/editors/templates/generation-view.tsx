import type { JSONContent } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type NodeViewProps, NodeViewWrapper } from "@tiptap/react";
import { BubbleMenu } from "@velto/editor/components/bubble-menu";
import { Editor } from "@velto/editor/components/editor";
import { mergeMessage } from "@velto/sequences/merge-message";
import { SparklesTwo16 } from "@velto/ui/components/icons/16px/sparkles-two";
import { Textarea } from "@velto/ui/components/textarea";
import { useState } from "react";
import { useOwnText } from "@/components/inputs/use-own-text";
import { InsertTemplateTag } from "./insert-template-tag";
import { emptyPrompt, getPromptLabel, promptExtensions } from "./prompt";
import { BadgeField, TemplateBadge } from "./template-badge";
import { TemplateContent } from "./template-content";

const textOf = (doc: Node): string => JSON.stringify(doc.toJSON());

/**
 * A passage that is generated when the message is sent. Its panel holds the instructions, and the fallback text for
 * when nothing can be generated.
 */
export function GenerationView({ node, updateAttributes, editor, getPos }: NodeViewProps) {
  const { prompt = emptyPrompt, fallback } = node.attrs as { prompt?: JSONContent; fallback: string };
  const ownFallback = useOwnText(fallback);
  const heldPrompt = () => (editor.state.doc.nodeAt(getPos() ?? 0)?.attrs as typeof node.attrs | undefined)?.["prompt"];
  const changePrompt = (next: Node, before: Node) => {
    const held = next.type.schema.nodeFromJSON(heldPrompt() ?? emptyPrompt);
    // A colleague's change reaches the message a moment before this panel, and the member may type in between.
    const merged = held.eq(before) ? textOf(next) : mergeMessage(textOf(held), textOf(next), textOf(before));
    updateAttributes({ prompt: JSON.parse(merged) as JSONContent });
  };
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
          <PromptEditor prompt={prompt} isHeld={() => heldPrompt() === prompt} onChange={changePrompt} />
        </BadgeField>
        <BadgeField title="Fallback">
          <Textarea
            aria-label="Generation Fallback"
            placeholder="Text to use if generation is unavailable…"
            rows={3}
            value={ownFallback.text}
            onChange={({ currentTarget: { value } }) => {
              updateAttributes({ fallback: value });
              // The message holds it from now on.
              void ownFallback.change(value, Promise.resolve(true));
            }}
            {...ownFallback.focusProps}
          />
        </BadgeField>
      </TemplateBadge>
    </NodeViewWrapper>
  );
}

interface PromptEditorProps {
  prompt: JSONContent;
  /** Whether the message still has this prompt, and not one that was typed since. */
  isHeld: () => boolean;
  onChange: (next: Node, before: Node) => void;
}

function PromptEditor({ prompt, isHeld, onChange }: PromptEditorProps) {
  const [first] = useState(prompt);
  return (
    <div className="w-full rounded-lg border border-field shadow-xs focus-within:ring-2 focus-within:ring-ring dark:bg-input/32">
      <Editor
        unstyled
        aria-label="Generation Prompt"
        placeholder="Describe what to write…"
        extensions={promptExtensions}
        content={first}
        contentClassName="max-h-48 min-h-20 overflow-y-auto px-3 py-2"
        onUpdate={({ editor, transaction }) => onChange(editor.state.doc, transaction.before)}
      >
        <TemplateContent content={prompt} isStored={isHeld} />
        <div className="flex px-1 pb-1">
          <InsertTemplateTag />
        </div>
        <BubbleMenu />
      </Editor>
    </div>
  );
}
