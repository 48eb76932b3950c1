import { type Content, type Extensions, generateJSON, type JSONContent } from "@tiptap/core";
import { Placeholder } from "@tiptap/extensions";
import { Tiptap, useEditor, type UseEditorOptions } from "@tiptap/react";
import { renderToReactElement } from "@tiptap/static-renderer/pm/react";
import { cn } from "@velto/ui/lib/cn";
import { type MouseEvent, type ReactNode, useState } from "react";
import "./editor.css";

export type StaticOptions = NonNullable<Parameters<typeof renderToReactElement>[0]["options"]>;

type EditorProps = Omit<UseEditorOptions, "content" | "extensions" | "editorProps" | "element"> & {
  /** The first document. Later changes of it don't reach an open editor. */
  content?: Content;
  extensions: Extensions;
  /** Controls for this editor, which they reach by `useTiptap`. */
  children?: ReactNode;
  /** Stands in an empty document. */
  placeholder?: string;
  className?: string;
  /** Goes to the element that holds the text. */
  contentClassName?: string;
  spellCheck?: boolean;
  /** Without the look of a document, for messages. */
  unstyled?: boolean;
  "aria-label"?: string;
  /** How nodes are drawn until the editor is there. */
  staticOptions?: StaticOptions;
};

/** A field for formatted text. What it can do is up to the extensions. */
export function Editor({
  content = null,
  extensions: given,
  children,
  placeholder,
  className,
  contentClassName,
  spellCheck = false,
  unstyled = false,
  "aria-label": label,
  staticOptions,
  ...options
}: EditorProps) {
  const [extensions] = useState(() => (placeholder ? [...given, Placeholder.configure({ placeholder })] : given));
  const [first] = useState(content);
  const root = {
    role: "textbox",
    "aria-multiline": "true",
    ...(label && { "aria-label": label }),
    ...(unstyled && { "data-unstyled": "" }),
    class: cn(
      "rich-text outline-none",
      unstyled ? "w-full whitespace-pre-wrap" : "rich-text-document",
      contentClassName,
    ),
  };
  const editor = useEditor({
    ...options,
    content: first,
    extensions,
    immediatelyRender: false,
    editorProps: { attributes: { ...root, spellcheck: String(spellCheck) } },
  });

  const focusNearest = (event: MouseEvent<HTMLDivElement>) => {
    const text = editor?.view.dom;
    // Popups of the controls are no part of the frame, though their events pass through it.
    if (
      !text ||
      !event.currentTarget.contains(event.target as Node) ||
      text.parentElement?.parentElement !== event.currentTarget
    )
      return;
    if (event.target !== event.currentTarget && event.target !== text.parentElement) return;
    const { left, right, top, bottom } = text.getBoundingClientRect();
    const place = editor.view.posAtCoords({
      left: Math.min(Math.max(event.clientX, left + 1), right - 1),
      top: Math.min(Math.max(event.clientY, top + 1), bottom - 1),
    });
    editor.commands.focus(place?.pos);
  };

  return (
    // Keyboard users reach the text itself.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events
    <div data-slot="editor" className={cn("relative cursor-text", className)} onClick={focusNearest}>
      {editor ? (
        <Tiptap editor={editor}>
          <Tiptap.Content />
          {children}
        </Tiptap>
      ) : (
        <StaticText content={first} extensions={extensions} options={staticOptions} attributes={root} />
      )}
    </div>
  );
}

interface StaticTextProps {
  content: Content;
  extensions: Extensions;
  options: StaticOptions | undefined;
  attributes: Record<string, string>;
}

/** As the editor draws it; the extension's own picture has a box that React takes for a forgotten control. */
const nodeMapping: NonNullable<StaticOptions["nodeMapping"]> = {
  taskItem: ({ node, children }) => (
    <li data-type="taskItem" data-checked={String(node.attrs.checked)}>
      <span>
        <input type="checkbox" checked={node.attrs.checked === true} readOnly tabIndex={-1} />
      </span>
      <div>{children}</div>
    </li>
  ),
};

/** The text at once, before the first paint is over and an editor can be made. */
function StaticText({ content, extensions, options, attributes }: StaticTextProps) {
  const { class: className, ...root } = attributes;
  const json = typeof content === "string" ? generateJSON(content, extensions) : content;
  const drawing = { ...options, nodeMapping: { ...nodeMapping, ...options?.nodeMapping } };
  return (
    <div>
      <div {...root} className={cn("tiptap", className)} aria-readonly="true">
        {json && renderToReactElement({ extensions, content: json as JSONContent, options: drawing })}
      </div>
    </div>
  );
}
