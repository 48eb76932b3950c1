import { createContext } from "react";
import { isCharacter } from "./is-character";

type Key = Parameters<typeof isCharacter>[0];

const MARKED = "[data-slot=select-popup][data-open] [role=option][data-highlighted]";
const MOVING = new Set(["ArrowUp", "ArrowDown", "Home", "End", "PageUp", "PageDown"]);

/**
 * What is typed into one select: the Tab key takes what letters or arrows have found in the open list, Escape and a press
 * elsewhere drop it. Among several values arrows only look around.
 * The closed select finds entries by letters once its list is drawn, which is a moment after it got the focus: until then
 * they wait, or "cash" would be read as "ash".
 */
export class SelectTyping {
  readonly #isCommand: boolean;
  readonly #isMultiple: boolean;
  #isByKeys = false;
  #typed = "";
  #match: Element | null = null;
  #isDrawn = false;
  #waiting: string[] = [];
  #trigger: Element | null = null;
  #isLeft = false;

  constructor({ isCommand = false, isMultiple = false } = {}) {
    this.#isCommand = isCommand;
    this.#isMultiple = isMultiple;
  }

  /** For keys on the trigger: whether the select must not have them, or not yet. */
  holdsBack(event: Key, trigger: Element): boolean {
    if (!isCharacter(event) || (event.key === " " && this.#waiting.length === 0)) return false;
    if (this.#isCommand || this.#isDrawn) return this.#isCommand;
    this.#trigger = trigger;
    this.#waiting.push(event.key);
    return true;
  }

  /**
   * For keys on the trigger: whether an arrow went on to the open list. It has the focus a frame after it is drawn, and until
   * then an arrow only took it there: "Enter, down, Tab" chose what had been chosen.
   */
  handsOn({ key }: Key, trigger: Element): boolean {
    const marked =
      trigger.ariaExpanded === "true" && MOVING.has(key) ? document.querySelector<HTMLElement>(MARKED) : null;
    marked?.focus();
    marked?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
    return marked !== null;
  }

  /** For when the options have come into the page, shown or not: a moment later the select knows them. */
  begin(): void {
    queueMicrotask(() => {
      this.#isDrawn = true;
      for (const key of this.#waiting.splice(0))
        this.#trigger?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    });
  }

  end(): void {
    this.#isDrawn = false;
  }

  /** For keys in the open list, and on its trigger, which keeps the focus for a moment. */
  press(event: Key): void {
    if (event.key === "Tab") {
      this.#isLeft = true;
      return this.#take();
    }
    const isMoving = MOVING.has(event.key);
    if (isMoving && this.#isMultiple) return this.drop();
    if (!isMoving && !isCharacter(event)) return this.point();
    if (!isMoving) this.#typed += event.key.toLowerCase();
    this.#isByKeys = true;
  }

  /** For a list that opens. */
  enter(): void {
    this.#isLeft = false;
    this.drop();
  }

  /**
   * For the option that gets the focus: by keys it is what they have found. The list takes the focus a frame after it is
   * drawn; who has gone on to the next field by then stays there.
   */
  find(option: Element, from: EventTarget | null): void {
    if (this.#isLeft && from instanceof HTMLElement) from.focus();
    else if (this.#isByKeys) this.#match = option;
  }

  /** For a look around: what was found before stays. */
  point(): void {
    this.#match = this.#found();
    this.#isByKeys = false;
  }

  /** The list marks what the letters have found at once; the focus follows with the next frame, which may be late. */
  #found(): Element | null {
    const marked = this.#isByKeys ? document.querySelector(MARKED) : null;
    const text = marked?.textContent.trim().toLowerCase();
    // After a pause the letters begin anew.
    for (let typed = this.#typed; typed; typed = typed.slice(1)) if (text?.startsWith(typed)) return marked;
    return this.#match;
  }

  #take(): void {
    const option = this.#found();
    this.drop();
    if (this.#isCommand || !(option instanceof HTMLElement) || !option.isConnected) return;
    if (option.ariaSelected !== "true") option.click();
  }

  drop(): void {
    this.#isByKeys = false;
    this.#typed = "";
    this.#match = null;
  }
}

export const SelectTypingContext = createContext<SelectTyping>(new SelectTyping());
