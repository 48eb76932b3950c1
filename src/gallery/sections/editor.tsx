/*
 * Shows three editors: a rich one with content, a rich one with only a placeholder, and an
 * unstyled one for plain text. The rich editors take their features from one shared kit and each
 * gets its own bubble menu, while the plain editor gets a single extension and none.
 */
import { BubbleMenu } from "@velto/editor/components/bubble-menu";
import { Editor } from "@velto/editor/components/editor";
import { getEditorKit } from "@velto/editor/editor-kit";
import { PlainText, plainTextContent } from "@velto/editor/plain-text";
import type { GallerySection } from "../section";

/**
 * Covers many node and mark kinds in one document. The dollar sign in the price stays literal,
 * since a template literal interpolates only where a brace follows it.
 */
const NOTES = `<h1>Rate lock</h1><p>Locked at <strong>6.5 %</strong> until <em>May 12</em>; <s>float</s> is over. See the <a href="https://example.com/lock">lock confirmation</a>.</p>
<h2>To do</h2><ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>Order the appraisal</p></li><li data-type="taskItem" data-checked="false"><p>Ask Dana for the March pay stub</p></li></ul>
<details open><summary>Call of April 3</summary><div data-type="detailsContent"><p>Dana wants to close before the school year ends.</p></div></details>
<blockquote><p>“We can be flexible about the closing date.”</p></blockquote><ol><li><p>Appraisal</p></li><li><p>Title</p></li></ol><ul><li><p>Seller pays <code>$2,500</code></p></li></ul>`;

/**
 * Built once at module level, so re-rendering passes the same extension list instead of a new one.
 */
const kit = getEditorKit({ enableEmoticons: true });

/**
 * The plain text sample holds a blank line and two leading spaces, which make any loss of
 * whitespace visible.
 */
function EditorSection() {
  return (
    <div className="grid max-w-4xl gap-6">
      <Editor aria-label="Notes" className="rounded-lg border p-4" content={NOTES} extensions={kit}>
        <BubbleMenu />
      </Editor>
      <Editor aria-label="Empty notes" className="rounded-lg border p-4" placeholder="Add notes…" extensions={kit}>
        <BubbleMenu />
      </Editor>
      <Editor
        aria-label="Text message"
        unstyled
        className="rounded-lg border p-4"
        content={plainTextContent("Hello Dana,\n\n  your rate is locked.")}
        extensions={[PlainText]}
      />
    </div>
  );
}

export const section: GallerySection = { title: "Rich Text", group: "Conversation", Component: EditorSection };
