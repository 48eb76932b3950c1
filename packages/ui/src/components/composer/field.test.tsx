/*
 * Checks that an editable element and a list of text and token parts turn into each other without
 * loss, and that selections survive as text offsets. Every test first mounts a field through
 * `open`, which leaves it in a shared variable for the assertions and for the removal afterwards.
 * The field has to hang in the document, since the selection is the document's own.
 */
import { afterEach, expect, it } from "vitest";
import { createToken, insertPlainText, readSelection, readValue, restoreSelection, writeValue } from "./field";
import { type ComposerTokenPart, type ComposerValue, equalValue, getComposerText } from "./value";

let field: HTMLElement;
afterEach(() => field.remove());

function open(html = ""): HTMLElement {
  field = document.body.appendChild(document.createElement("div"));
  field.contentEditable = "true";
  field.style.whiteSpace = "pre-wrap";
  field.innerHTML = html;
  return field;
}

const ANN: ComposerTokenPart = { type: "mention", id: "a", label: "Ann", trigger: "@" };
const text = (value: string) => ({ type: "text" as const, text: value });

// What other programs, extensions and translations may leave there.
it.each([
  ["", ""],
  ["abc<br>", "abc"],
  ["abc<br><br>", "abc\n"],
  ["<div>a</div><div>b</div>", "a\nb"],
  ["a<div>b</div>", "a\nb"],
  ["<p>a</p>b", "a\nb"],
  ["a<br><div>b</div>", "a\nb"],
  ["<font><b>a</b> \u00a0b</font><!-- c -->", "a \u00a0b"],
  ['<span data-composer-token="other">x</span>', "x"],
  ["a\n<br data-composer-placeholder>", "a\n"],
])("reads %j", (html, expected) => expect(getComposerText(readValue(open(html)))).toBe(expected));

it("reads tokens that lack what they should say", () => {
  open(
    '<span data-composer-token="mention"></span><span data-composer-token="action" data-id="1" data-kind=""></span>',
  );
  // An empty `data-kind` counts as none, so the second token carries no kind.
  expect(readValue(field)).toEqual([
    { type: "mention", id: "", label: "", trigger: "@" },
    { type: "action", id: "1", label: "", trigger: "@" },
  ]);
});

it.each<[ComposerValue, ComposerValue]>([
  [
    [text("Hi "), ANN, text("\n")],
    [text("Hi "), ANN, text("\n")],
  ],
  [
    [text("a"), text(""), text("b\n"), { ...ANN, kind: "loan" }],
    [text("ab\n"), { ...ANN, kind: "loan" }],
  ],
  [[text("")], []],
])("writes what it reads again", (value, expected) => {
  writeValue(open(), value);
  expect(readValue(field)).toEqual(expected);
  // Split and empty texts must equal their joined form. Otherwise the engine's `update` would
  // rewrite the field after each drawing for such a value.
  expect(equalValue(value, expected)).toBe(true);
  expect(equalValue([...value, text("!")], expected)).toBe(false);
});

it("finds every place again, in both directions, and none inside a token", () => {
  writeValue(open(), [ANN, text("b\n"), ANN, text("c\n")]);
  const length = getComposerText(readValue(field)).length;
  const places = Array.from({ length: length + 2 }, (_, offset) => {
    // With the focus at 0, every later anchor makes a backward selection. Offset 7 lies inside the
    // second token (6 to 10), so it comes back as 10.
    restoreSelection(field, { anchor: offset, focus: 0 });
    return readSelection(field)!.anchor;
  });
  //                      @Ann behind it, b, ⏎, @Ann behind it, c, ⏎, past the end
  expect(places).toEqual([0, 4, 4, 4, 4, 5, 6, 10, 10, 10, 10, 11, 12, 12]);
});

it("puts plain text in place of the selection only", () => {
  open("one");
  document.getSelection()?.removeAllRanges();
  insertPlainText(field, "x");
  expect(field.textContent).toBe("one");
  field.append(createToken(ANN));
  restoreSelection(field, { anchor: 1, focus: 7 });
  // Both kinds of line break become "\n": five characters behind the "o" put the caret at 6.
  insertPlainText(field, "a\r\nb\rc");
  expect(readValue(field)).toEqual([text("oa\nb\nc")]);
  expect(readSelection(field)).toEqual({ anchor: 6, focus: 6 });
});
