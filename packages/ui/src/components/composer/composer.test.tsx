import { useState } from "react";
import { flushSync } from "react-dom";
import { afterEach, expect, it, vi } from "vitest";
import { cleanup, render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import { Composer, type ComposerProps } from "./composer";
import { ComposerActionGroup, ComposerActions, ComposerSubmit } from "./composer-actions";
import { ComposerInput } from "./composer-input";
import { ComposerItem, ComposerList, ComposerPopup, ComposerStatus } from "./composer-popup";
import { useComposerEditorContext } from "./context";
import type { ComposerItem as Item } from "./query";
import { type ComposerValue, getComposerText } from "./value";

afterEach(() => void vi.restoreAllMocks());

const PEOPLE: Item[] = [
  { id: "LAK 1/2", label: "Ånn Lee", kind: "loan" },
  { id: "b", label: "Annika", disabled: true },
  { id: "c", label: "Joanna" },
];

function AskButton() {
  const editor = useComposerEditorContext();
  return (
    <button type="button" onClick={() => editor?.insertTrigger("@")}>
      Ask
    </button>
  );
}

type Options = Partial<ComposerProps> & { initial?: string };

async function open({ initial = "", ...options }: Options = {}) {
  const latest: { value: ComposerValue; setValue: (value: ComposerValue) => void } = { value: [], setValue: () => {} };
  function Message() {
    const [value, setValue] = useState<ComposerValue>(initial ? [{ type: "text", text: initial }] : []);
    Object.assign(latest, { value, setValue });
    return (
      <Composer
        value={value}
        onValueChange={setValue}
        triggers={[{ character: "@", items: PEOPLE }]}
        {...options}
        layout="adaptive"
        style={{ width: 300 }}
      >
        <ComposerInput aria-label="Message" />
        <ComposerPopup>
          <ComposerStatus />
          <ComposerList>
            {(item: Item) => (
              <ComposerItem key={item.id} value={item}>
                {item.label}
              </ComposerItem>
            )}
          </ComposerList>
        </ComposerPopup>
        <ComposerActions>
          <ComposerActionGroup>
            <AskButton />
          </ComposerActionGroup>
          <ComposerActionGroup align="end">
            <ComposerSubmit>Send</ComposerSubmit>
          </ComposerActionGroup>
        </ComposerActions>
      </Composer>
    );
  }
  await render(<Message />);
  const box = page.getByRole("textbox", { name: "Message" });
  await userEvent.click(box);
  return { box, latest, text: () => getComposerText(latest.value), type: (keys: string) => userEvent.keyboard(keys) };
}

const undo = "{Control>}z{/Control}";

it("undoes a run of letters at once, and two of them after a pause", async () => {
  let now = 0;
  vi.spyOn(Date, "now").mockImplementation(() => now);
  const { text, type } = await open();
  await type("one");
  now = 999;
  await type("x");
  now = 1999;
  await type("two{Backspace}");
  const states = [text()];
  for (let count = 0; count < 3; count++) {
    await type(undo);
    states.push(text());
  }
  expect(states).toEqual(["onextw", "onextwo", "onex", ""]);
});

it("leaves an input method alone until it is done, and lets a new value of the caller win", async () => {
  const onSubmit = vi.fn();
  const { latest, text, type } = await open({ onSubmit });
  const compose = (letters: string) =>
    cdp().send("Input.imeSetComposition", {
      text: letters,
      selectionStart: letters.length,
      selectionEnd: letters.length,
    });
  const commit = (letters: string) => cdp().send("Input.insertText", { text: letters });
  await compose("か");
  await compose("かし");
  expect(text()).toBe("");
  await type("{Enter}");
  expect(onSubmit).not.toHaveBeenCalled();
  await commit("貸");
  await expect.poll(text).toBe("貸");
  await compose("つけ");
  await commit("付");
  await expect.poll(text).toBe("貸付");
  await type(undo);
  expect(text()).toBe("貸");

  await compose("x");
  // Drawn before the commit, or the commit is the newer one.
  flushSync(() => latest.setValue([{ type: "text", text: "Sent by someone else" }]));
  await commit("xyz");
  await expect.poll(text).toBe("Sent by someone else");
  await expect.element(page.getByRole("textbox")).toHaveTextContent("Sent by someone else");
});

it("lists what matches without regard to accents, and chooses by keys what can be chosen", async () => {
  const { latest, type } = await open();
  await type("@ann");
  await expect.poll(() => page.getByRole("option").elements().length).toBe(3);
  const chosen = () => document.querySelector("[role=option][aria-selected=true]")?.textContent;
  const steps = [chosen()];
  for (const key of ["{ArrowDown}", "{ArrowDown}", "{ArrowUp}"]) {
    await type(key);
    steps.push(chosen());
  }
  expect(steps).toEqual(["Ånn Lee", "Joanna", "Ånn Lee", "Joanna"]);
  await type("{ArrowDown}");
  const active = page.getByRole("textbox").element().getAttribute("aria-activedescendant");
  expect(active).toMatch(/-LAK%201%2F2$/);
  expect(
    page
      .getByRole("status")
      .elements()
      .map(({ textContent }) => textContent),
  ).toContain("2 suggestions available. Use the up and down arrow keys to navigate.");
  await type("{Enter}!");
  expect(latest.value).toEqual([
    { type: "mention", id: "LAK 1/2", label: "Ånn Lee", trigger: "@", kind: "loan" },
    { type: "text", text: " !" },
  ]);
});

it("keeps dismissed suggestions away until the word changes, and shows none for an older word", async () => {
  const asked: unknown[] = [];
  const trigger = { character: "@", items: PEOPLE, filter: null, itemsFor: "jo" };
  const { type } = await open({ triggers: [trigger], onQueryChange: (query) => asked.push(query?.text ?? null) });
  const shown = () => page.getByRole("option").elements().length;
  await type("@j");
  expect(shown()).toBe(0);
  await type("o");
  await expect.poll(shown).toBe(3);
  await type("{Escape}");
  await expect.poll(shown).toBe(0);
  await type("{Shift}");
  expect(shown()).toBe(0);
  await type("{ArrowLeft}");
  await expect.poll(shown).toBe(3);
  expect(asked).toEqual([null, "", "j", "jo", null, "jo"]);
});

it.each([
  ["helloworld", 5, 5, "hello @ world", 7],
  ["hello", 5, 5, "hello @", 7],
  ["foo bar baz", 4, 7, "foo @ baz", 5],
])("begins a word with a button's sign in %j from %i to %i", async (initial, from, to, expected, caret) => {
  const { box, text } = await open({ initial });
  const field = box.element();
  document.getSelection()!.setBaseAndExtent(field.firstChild!, from, field.firstChild!, to);
  await userEvent.click(page.getByRole("button", { name: "Ask" }));
  expect(text()).toBe(expected);
  expect([document.activeElement, document.getSelection()!.anchorOffset]).toEqual([field, caret]);
});

it("sends with Enter, unless there is nothing to send, and leaves formats and their keys without effect", async () => {
  const sent: string[] = [];
  const reached = vi.fn();
  window.addEventListener("keydown", (event) => event.key === "b" && reached(event.defaultPrevented), { once: true });
  const { text, type, box } = await open({ onSubmit: (value) => sent.push(getComposerText(value)) });
  await type("  {Enter}");
  expect([sent, text()]).toEqual([[], "  "]);
  await type("hi{Shift>}{Enter}{/Shift}you{Control>}a{/Control}{Control>}b{/Control}{Enter}");
  expect(sent).toEqual(["  hi\nyou"]);
  await page.getByRole("button", { name: "Send" }).click();
  expect(sent).toHaveLength(2);
  await expect.element(box).toHaveFocus();
  expect(box.element().querySelector("b, strong")).toBeNull();
  expect(reached).not.toHaveBeenCalledWith(false);
});

it("keeps words apart that are typed after Enter while nothing may be sent", async () => {
  const onSubmit = vi.fn();
  const { text, type } = await open({ onSubmit, submitDisabled: true });
  await type("and then{Enter}{Enter}second line");
  expect([text(), onSubmit.mock.calls]).toEqual(["and then second line", []]);
  await type("{ArrowLeft}{Enter}{Control>}a{/Control}{Enter}");
  expect(text()).toBe("and then second line");
});

it("moves its actions below the text when that needs a second line, and back", async () => {
  const { type, box } = await open();
  const isTall = () => box.element().closest("form")!.hasAttribute("data-multiline");
  const below = () =>
    page.getByRole("button", { name: "Send" }).element().getBoundingClientRect().top >=
    box.element().getBoundingClientRect().bottom;
  await type("one");
  await expect.poll(() => [isTall(), below()]).toEqual([false, false]);
  await type("{Shift>}{Enter}{/Shift}");
  await expect.poll(() => [isTall(), below()]).toEqual([true, true]);
  await type("{Backspace}");
  await expect.poll(() => [isTall(), below()]).toEqual([false, false]);
});

it("shows a new line and what is pasted at the end of a long message", async () => {
  const { type, box } = await open({ initial: "line\n".repeat(20) });
  const field = box.element();
  const area = field.closest("[data-slot=scroll-area-viewport]")!;
  const below = () => area.scrollHeight - area.clientHeight - area.scrollTop;
  const padding = Number.parseFloat(getComputedStyle(field).paddingBottom);
  await type("{Control>}{End}{/Control}x{Shift>}{Enter}{/Shift}");
  expect(below()).toBeLessThan(padding + 5);
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "one\ntwo\nthree");
  field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  expect(below()).toBeLessThan(padding + 5);
});

it("goes on behind a draft that it opens with, and one that comes into the empty field", async () => {
  const { latest, text, type } = await open();
  latest.setValue([{ type: "text", text: "Back" }]);
  await expect.element(page.getByRole("textbox")).toHaveTextContent("Back");
  await type("!");
  expect(text()).toBe("Back!");
  await cleanup();
  await render(
    <Composer defaultValue={[{ type: "text", text: "Draft" }]}>
      <ComposerInput aria-label="Message" />
    </Composer>,
  );
  await type("!");
  await expect.element(page.getByRole("textbox")).toHaveTextContent("Draft!");
});

it("belongs to the form around it: its text is sent under its name and goes with a reset", async () => {
  await render(
    <form data-testid="around">
      <Composer render={<div />} name="message" defaultValue={[{ type: "text", text: "Draft" }]}>
        <ComposerInput aria-label="Message" />
      </Composer>
      <button type="reset">Reset</button>
    </form>,
  );
  const form = page.getByTestId("around").element() as HTMLFormElement;
  await userEvent.click(page.getByRole("textbox"));
  await userEvent.keyboard("{End}!");
  expect(new FormData(form).get("message")).toBe("Draft!");
  await userEvent.click(page.getByRole("button", { name: "Reset" }));
  await expect.poll(() => new FormData(form).get("message")).toBe("Draft");
});
