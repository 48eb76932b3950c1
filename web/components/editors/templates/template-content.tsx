import type { JSONContent } from "@tiptap/core";
import { useTiptap } from "@tiptap/react";
import { useEffect, useRef } from "react";

/**
 * Brings a text that others changed, or that was refused, into an open editor. The echo of what was typed here leaves it
 * as it is, caret included.
 */
export function TemplateContent({ content }: { content: JSONContent }) {
  const { editor } = useTiptap();
  const seen = useRef(content);
  useEffect(() => {
    if (seen.current === content) return;
    seen.current = content;
    if (editor.isDestroyed || JSON.stringify(editor.getJSON()) === JSON.stringify(content)) return;
    editor.commands.setContent(content, { emitUpdate: false });
  }, [editor, content]);
  return null;
}
