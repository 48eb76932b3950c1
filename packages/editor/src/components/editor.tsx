import { type Content, type EditorOptions, type Extensions, generateJSON, type JSONContent } from "@tiptap/core";
import { Placeholder } from "@tiptap/extensions";
import { Tiptap } from "@tiptap/react";
import { renderToReactElement } from "@tiptap/static-renderer/pm/react";
import { SteadyBox } from "@velto/ui/components/steady-box";
import { cn } from "@velto/ui/lib/parts/cn";
import { type MouseEvent, type ReactNode, useState } from "react";
import "./editor.css";
import { useEditorInstance } from "./use-editor-instance";

export type StaticOptions = NonNullable<Parameters<typeof renderToReactElement>[0]["options"]>;

type EditorProps = Partial<Pick<EditorOptions, "editable" | "enableContentCheck" | "onUpdate">> & {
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
  /**
   * Creates the editor only after the page has shown the text, for pages with much else. Not for editors that get the
   * caret at once.
   */
  afterPaint?: boolean;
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
  afterPaint = false,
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
  const attributes = { ...root, spellcheck: String(spellCheck) };
  const [editor, makeNow] = useEditorInstance({ ...options, content: first, extensions, attributes }, { afterPaint });

  /**
   * For a press beside the text, or on the static text before the editor has replaced it. Such a press may bring no
   * click event, because the pressed element goes.
   */
  const focusNearest = (event: MouseEvent<HTMLDivElement>) => {
    if (event.button !== 0) return;
    const isEarly = !editor;
    const { view, commands } = editor ?? makeNow();
    const text = view.dom;
    // Events of the controls' popups bubble up to this frame, but don't mean the text.
    if (!event.currentTarget.contains(text)) return;
    if (!isEarly && (event.target === text || !(event.target as Element).contains(text))) return;
    event.preventDefault();
    const { left, right, top, bottom } = text.getBoundingClientRect();
    const place = view.posAtCoords({
      left: Math.min(Math.max(event.clientX, left + 1), right - 1),
      top: Math.min(Math.max(event.clientY, top + 1), bottom - 1),
    });
    // The package's own focus command waits for the next frame, and letters may be typed before that.
    if (place) commands.setTextSelection(place.pos);
    view.focus();
  };

  return (
    // Keyboard users reach the text itself.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div data-slot="editor" className={cn("relative cursor-text", className)} onMouseDown={focusNearest}>
      {editor ? (
        <Tiptap editor={editor}>
          <SteadyBox>
            <Tiptap.Content />
          </SteadyBox>
          {children}
        </Tiptap>
      ) : (
        afterPaint && (
          <StaticText {...{ extensions, placeholder }} content={first} options={staticOptions} attributes={root} />
        )
      )}
    </div>
  );
}

interface StaticTextProps {
  content: Content;
  extensions: Extensions;
  options: StaticOptions | undefined;
  attributes: Record<string, string>;
  placeholder: string | undefined;
}

/** Draws nodes of the static text as the editor draws them. */
const nodeMapping: NonNullable<StaticOptions["nodeMapping"]> = {
  // The extension's own picture has a box that React takes for a forgotten control.
  taskItem: ({ node, children }) => (
    <li data-type="taskItem" data-checked={String(node.attrs.checked)}>
      <span>
        <input type="checkbox" checked={node.attrs.checked === true} readOnly tabIndex={-1} />
      </span>
      <div>{children}</div>
    </li>
  ),
  // An empty line is as high as any other.
  paragraph: ({ node, children }) => <p>{node.content.size > 0 ? children : <br />}</p>,
};

const isEmpty = ({ content: [first, second] = [] }: JSONContent) =>
  !second && first?.type === "paragraph" && !first.content;

/** The text as the page shows it first, until the editor is made. */
function StaticText({ content, extensions, options, attributes, placeholder }: StaticTextProps) {
  const { class: className, ...root } = attributes;
  const json = typeof content === "string" ? generateJSON(content, extensions) : (content as JSONContent | null);
  const draw = (text: JSONContent) =>
    renderToReactElement({
      extensions,
      content: text,
      options: { ...options, nodeMapping: { ...nodeMapping, ...options?.nodeMapping } },
    });
  return (
    <div>
      <div {...root} className={cn("tiptap", className)} aria-readonly="true">
        {json && isEmpty(json) ? (
          <p className="is-editor-empty" data-placeholder={placeholder}>
            <br />
          </p>
        ) : (
          json && draw(json)
        )}
      </div>
    </div>
  );
}
