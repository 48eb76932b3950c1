import type { Editor, JSONContent } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { useTiptap } from "@tiptap/react";
import { useEffect, useEffectEvent, useRef } from "react";

/** So many letters may be on their way when one of them is refused. */
const MOST_TYPED = 200;

interface TemplateContentProps {
  content: JSONContent;
  /** Whether text typed here is still unsaved: it will be stored after the colleague's change. */
  isWaiting?: () => boolean;
  /** Whether all that was typed here is stored: an earlier text that comes back is then a colleague's change. */
  isStored?: () => boolean;
}

/**
 * Replaces only the parts that differ, so that the caret stays at its words and "Undo" doesn't affect a colleague's
 * text.
 */
function takeIn(editor: Editor, { content: next }: Node): void {
  const { doc, tr } = editor.state;
  const from = doc.content.findDiffStart(next);
  const ends = doc.content.findDiffEnd(next);
  if (from === null || !ends) return;
  // Repeated letters would otherwise be counted at both ends.
  const overlap = Math.max(0, from - Math.min(ends.a, ends.b));
  const slice = editor.schema.topNodeType.create(null, next).slice(from, ends.b + overlap);
  tr.replace(from, ends.a + overlap, slice)
    .setMeta("preventUpdate", true)
    .setMeta("addToHistory", false);
  editor.view.dispatch(tr);
}

/**
 * Brings a text that others changed into an open editor. The echo of what was typed here leaves the editor as it is,
 * caret included. So does a refusal, which brings an earlier text back: a member who types on would lose their words.
 */
export function TemplateContent({ content, isWaiting, isStored }: TemplateContentProps) {
  const { editor } = useTiptap();
  const seen = useRef(content);
  /** What stood here since others changed it last, the newest first. */
  const earlier = useRef<Node[]>([]);
  useEffect(() => {
    const note = () => {
      if (earlier.current.length === 0) earlier.current = [editor.schema.nodeFromJSON(seen.current)];
      earlier.current = [editor.state.doc, ...earlier.current].slice(0, MOST_TYPED);
    };
    editor.on("update", note);
    return () => void editor.off("update", note);
  }, [editor]);
  const takeOver = useEffectEvent(() => {
    if (seen.current === content) return;
    seen.current = content;
    if (isWaiting?.() || editor.isDestroyed) return;
    const text = editor.schema.nodeFromJSON(content);
    if (editor.state.doc.eq(text)) return;
    if (!isStored?.() && earlier.current.some((one) => one.eq(text))) {
      earlier.current = [text, ...earlier.current];
      return;
    }
    takeIn(editor, text);
    earlier.current = [];
  });
  useEffect(() => takeOver(), [editor, content]);
  return null;
}
