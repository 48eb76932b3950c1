import { Editor } from "@tiptap/core";
import { afterEach, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { PlainText, plainTextContent } from "./plain-text";

let editor: Editor | undefined;

function open(text: string): Editor {
  const element = document.body.appendChild(document.createElement("div"));
  editor = new Editor({ element, extensions: [PlainText], content: plainTextContent(text) });
  return editor;
}

afterEach(() => {
  const element = editor?.view.dom.parentElement;
  editor?.destroy();
  element?.remove();
});

const read = (from: Editor) => from.getText({ blockSeparator: "\n" });

it.each([
  ["", "", 1],
  ["a\n\nb", "a\n\nb", 3],
  ["a\n", "a\n", 2],
  ["a\r\nb", "a\nb", 2],
  ["a\rb", "a\rb", 1],
  ["<b>Rate</b> & **points**", "<b>Rate</b> & **points**", 1],
])("keeps %j as it was written", (text, expected, paragraphs) => {
  const opened = open(text);
  expect(read(opened)).toBe(expected);
  expect(opened.state.doc.childCount).toBe(paragraphs);
});

it("knows no formatting", () => {
  const { nodes, marks } = open("").schema;
  expect(Object.keys(nodes).toSorted()).toEqual(["doc", "hardBreak", "paragraph", "text"]);
  expect(Object.keys(marks)).toEqual([]);
});

it("splits a line at the caret, and undo joins it again", async () => {
  const opened = open("Hello Dana");
  opened.commands.focus(6);
  await expect.poll(() => opened.isFocused).toBe(true);
  await userEvent.keyboard("{Enter}");
  expect(read(opened)).toBe("Hello\n Dana");
  opened.commands.undo();
  expect(read(opened)).toBe("Hello Dana");
});

it.each([
  ["a text with an empty line", { "text/plain": "Hi Dana,\n\nthe rate is 6.5 %." }, "Hi Dana,\n\nthe rate is 6.5 %."],
  [
    "a sheet's cells",
    { "text/html": "<table><tr><td>Rate</td><td>6.5</td></tr></table>", "text/plain": "Rate\t6.5\r\n" },
    "Rate\t6.5",
  ],
  [
    "a list out of notes",
    {
      "text/html": '<ol data-pm-slice="3 3 []"><li><p>W-2</p></li><li><p>Pay stub</p></li></ol>',
      "text/plain": "1. W-2\n2. Pay stub",
    },
    "1. W-2\n2. Pay stub",
  ],
  ["what was copied here", { "text/html": '<p data-pm-slice="1 1 []">Own</p>', "text/plain": "Other" }, "Own"],
])("pastes %s", (_, clipboard, expected) => {
  const opened = open("");
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(clipboard)) clipboardData.setData(type, text);
  opened.view.dom.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  expect(read(opened)).toBe(expected);
});

it("brings the caret back into view with the next letter, wherever its line has gone", async () => {
  const opened = open("Rate\n".repeat(30));
  const { view } = opened;
  view.dom.style.cssText = "height: 80px; overflow-y: auto";
  const isInView = () => {
    const [caret, field] = [view.coordsAtPos(view.state.selection.head), view.dom.getBoundingClientRect()];
    return caret.top >= field.top && caret.bottom <= field.bottom;
  };
  opened.commands.focus("end");
  await expect.poll(() => opened.isFocused).toBe(true);
  for (const keys of ["a", "b", "{Enter}", "{Enter}", "c"]) {
    await userEvent.keyboard(keys);
    expect(isInView()).toBe(true);
  }
  for (const place of [0, 300]) {
    view.dom.scrollTop = place;
    expect(isInView()).toBe(false);
    await userEvent.keyboard("d");
    expect(isInView()).toBe(true);
  }
});
