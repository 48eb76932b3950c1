import { Editor, type EditorOptions } from "@tiptap/react";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";

type Options = Partial<
  Pick<EditorOptions, "content" | "editable" | "enableContentCheck" | "extensions" | "onUpdate">
> & {
  /** Of the element that holds the text. */
  attributes: Record<string, string>;
};

/**
 * The editor of one text, and a function that creates it at once. Creating it takes as long as drawing a small page;
 * with `afterPaint` that happens after the page has been painted.
 */
export function useEditorInstance(
  { attributes, ...options }: Options,
  { afterPaint }: { afterPaint: boolean },
): [Editor | null, () => Editor] {
  const [isDue, setDue] = useState(!afterPaint);
  const [editor, setEditor] = useState<Editor | null>(null);
  const made = useRef<Editor>(undefined);
  const onUpdate = useEffectEvent((change: Parameters<EditorOptions["onUpdate"]>[0]) => options.onUpdate?.(change));
  const make = useEffectEvent(() => {
    if (made.current && !made.current.isDestroyed) return;
    made.current = new Editor({ ...options, editorProps: { attributes }, onUpdate: (change) => onUpdate(change) });
    setEditor(made.current);
  });

  useEffect(() => {
    if (isDue) return;
    let task: ReturnType<typeof setTimeout>;
    // The browser paints the frame between these two callbacks.
    const frame = requestAnimationFrame(() => (task = setTimeout(() => setDue(true))));
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(task);
    };
  }, [isDue]);
  useLayoutEffect(() => {
    if (isDue) make();
  }, [isDue]);
  useEffect(() => () => made.current?.destroy(), []);

  useEffect(() => {
    if (editor && editor.options.editorProps.attributes !== attributes)
      editor.setOptions({ editorProps: { attributes } });
  }, [editor, attributes]);

  const makeNow = () => {
    flushSync(() => setDue(true));
    return made.current!;
  };
  return [editor, makeNow];
}
