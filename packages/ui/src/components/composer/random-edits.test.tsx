import { dice } from "@velto/utils/testing/dice";
import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { Composer } from "./composer";
import { ComposerInput } from "./composer-input";
import { ComposerItem, ComposerList, ComposerPopup } from "./composer-popup";
import { readSelection, readValue } from "./field";
import { type ComposerValue, getComposerText } from "./value";

const STEPS = 150;

const PEOPLE = [
  { id: "a", label: "Ann Lee" },
  { id: "b", label: "Bo" },
];
const LETTERS = ["a", "b", "c", " ", " ", "é", "-", "\u00a0"];
const PASTED = ["x", "\n", "🙂", "\t"];

/** A message as a plain list of letters and whole tokens, with a caret between them. */
class Model {
  atoms: string[] = [];
  anchor = 0;
  focus = 0;
  get start() {
    return Math.min(this.anchor, this.focus);
  }
  get end() {
    return Math.max(this.anchor, this.focus);
  }
  put(...atoms: string[]) {
    const { start, end } = this;
    this.atoms.splice(start, end - start, ...atoms);
    this.anchor = this.focus = start + atoms.length;
  }
  delete(step: -1 | 1) {
    if (this.start === this.end) this.focus = this.within(this.focus + step);
    this.put();
  }
  move(step: -1 | 1, selects: boolean) {
    if (selects || this.start === this.end) this.focus = this.within(this.focus + step);
    else this.focus = step < 0 ? this.start : this.end;
    if (!selects) this.anchor = this.focus;
  }
  within(place: number) {
    return Math.max(0, Math.min(this.atoms.length, place));
  }
  /** A name can be asked for where a word begins and none follows. */
  get beginsWord() {
    const [before = "", after = ""] = [this.atoms[this.start - 1], this.atoms[this.start]];
    return this.start === this.end && /^\s?$/.test(before) && !/^[\p{L}\p{N}-]/u.test(after);
  }
  mention(label: string) {
    this.put(`@${label}`);
    if (/^\s/.test(this.atoms[this.focus] ?? "")) this.anchor = this.focus += 1;
    else this.put(" ");
  }
  offset(place: number) {
    return this.atoms.slice(0, place).join("").length;
  }
  /** Puts the caret where an undo or redo has left it. */
  follow({ anchor, focus }: { anchor: number; focus: number }) {
    const places = Array.from({ length: this.atoms.length + 1 }, (_, place) => this.offset(place));
    [this.anchor, this.focus] = [places.indexOf(anchor), places.indexOf(focus)];
  }
  state() {
    const selection = { anchor: this.offset(this.anchor), focus: this.offset(this.focus) };
    return { text: this.atoms.join(""), selection };
  }
}

it("holds exactly what was typed, deleted, pasted and mentioned, also after undo and redo", async () => {
  let value: ComposerValue = [];
  await render(
    <Composer
      triggers={[{ character: "@", items: PEOPLE }]}
      submitOnEnter="never"
      onValueChange={(next) => (value = next)}
      style={{ width: 260 }}
    >
      <ComposerInput aria-label="Message" />
      <ComposerPopup>
        <ComposerList>
          {(item: (typeof PEOPLE)[number]) => (
            <ComposerItem key={item.id} value={item}>
              {item.label}
            </ComposerItem>
          )}
        </ComposerList>
      </ComposerPopup>
    </Composer>,
  );
  const box = page.getByRole("textbox", { name: "Message" });
  const field = box.element() as HTMLElement;
  await userEvent.click(box);

  const random = dice(20).below;
  const model = new Model();
  const press = (key: string) => userEvent.keyboard(key);
  const undo = (count: number) => press(`{Control>}${"z".repeat(count)}{/Control}`);
  const redo = (count: number) => press(`{Control>}{Shift>}${"z".repeat(count)}{/Shift}{/Control}`);
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    clipboardData.setData("text/html", `<b>${text}</b>`);
    field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  };

  /** Does one thing to both and says what it was. */
  async function edit(): Promise<string> {
    const kind = random(20);
    if (kind < 6) {
      const letter = LETTERS[random(LETTERS.length)]!;
      await press(letter);
      model.put(letter);
      return `typing ${letter}`;
    }
    if (kind < 10) {
      const [key, step] = random(3) > 0 ? (["Backspace", -1] as const) : (["Delete", 1] as const);
      await press(`{${key}}`);
      model.delete(step);
      return key;
    }
    if (kind < 14) {
      const [key, step] = random(3) > 0 ? (["ArrowLeft", -1] as const) : (["ArrowRight", 1] as const);
      const selects = random(3) === 0;
      await press(selects ? `{Shift>}{${key}}{/Shift}` : `{${key}}`);
      model.move(step, selects);
      return `${key}, selecting: ${selects}`;
    }
    if (kind === 14) {
      await press("{Enter}");
      model.put("\n");
      return "a new line";
    }
    if (kind === 15) {
      paste(PASTED.join("").replace("\n", "\r\n"));
      model.put(...PASTED);
      return "pasting";
    }
    if (kind < 19 && model.beginsWord) {
      const { label } = PEOPLE[random(2)]!;
      await press(`@${label.slice(0, 2)}{Enter}`);
      model.mention(label);
      return `mentioning ${label}`;
    }
    const count = 1 + random(6);
    await undo(count);
    await redo(count);
    model.follow(readSelection(field)!);
    return `${count} times undo and redo`;
  }

  for (let step = 0; step < STEPS; step++) {
    const done = await edit();
    expect({ text: getComposerText(value), selection: readSelection(field) }, `${done} in step ${step}`).toEqual(
      model.state(),
    );
    expect(readValue(field)).toEqual(value);
  }
  await undo(STEPS);
  expect(value).toEqual([]);
  await press(`{Control>}${"y".repeat(STEPS)}{/Control}`);
  expect(getComposerText(value)).toBe(model.state().text);
});
