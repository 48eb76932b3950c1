import { Editor } from "@tiptap/core";
import { expect, it } from "vitest";
import { getEditorKit } from "./editor-kit";
import { PlainText, plainTextContent } from "./plain-text";
import { readMarkdown } from "./read-markdown";

function copy(editor: Editor): string {
  const clipboardData = new DataTransfer();
  editor.view.dom.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }));
  return clipboardData.getData("text/plain");
}

it("copies notes as lines with the signs of their lists, and a word without any", () => {
  const extensions = getEditorKit({ enableEmoticons: true });
  const notes = "# Plan\n\nCall **Ann**\n\n- one\n- two\n  - inner\n\n3. ask\n4. write\n\n- [x] done\n- [ ] open :)";
  const editor = new Editor({ element: document.body, extensions, content: readMarkdown(notes, extensions) });
  editor.commands.selectAll();
  expect(copy(editor)).toBe("Plan\nCall Ann\n- one\n- two\n  - inner\n3. ask\n4. write\n[x] done\n[ ] open 🙂");
  let word = 0;
  editor.state.doc.descendants(({ text }, pos) => {
    if (text === "inner") word = pos;
  });
  editor.commands.setTextSelection({ from: word, to: word + 3 });
  expect(copy(editor)).toBe("inn");
  editor.destroy();
});

it("copies the lines of a message as they are", () => {
  const text = "Hi Dana,\nthe rate is 6.5 %.\n\nAnn";
  const editor = new Editor({ element: document.body, extensions: [PlainText], content: plainTextContent(text) });
  editor.commands.selectAll();
  expect(copy(editor)).toBe(text);
  editor.destroy();
});
