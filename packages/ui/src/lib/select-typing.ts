import { createContext } from "react";

type Key = { key: string; ctrlKey: boolean; metaKey: boolean; altKey: boolean };

const isLetter = ({ key, ctrlKey, metaKey, altKey }: Key): boolean =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

const MOVING = new Set(["ArrowUp", "ArrowDown", "Home", "End", "PageUp", "PageDown"]);

/**
 * What is typed into one select. Whoever types a name and leaves the open list has chosen it; only Escape drops it. What was
 * reached by arrow keys is taken by the Tab key, but not by a press elsewhere; among several values they only look around.
 * The closed select finds entries by letters once its list is drawn, which is a moment after it got the focus: until then
 * they wait, or "cash" would be read as "ash".
 */
export class SelectTyping {
  readonly #isCommand: boolean;
  readonly #isMultiple: boolean;
  #isByKeys = false;
  #isTyped = false;
  #match: Element | null = null;
  #isDrawn = false;
  #waiting: string[] = [];
  #trigger: Element | null = null;

  constructor({ isCommand = false, isMultiple = false } = {}) {
    this.#isCommand = isCommand;
    this.#isMultiple = isMultiple;
  }

  /** For keys on the trigger: whether the select must not have them, or not yet. */
  holdsBack(event: Key, trigger: Element): boolean {
    if (!isLetter(event) || (event.key === " " && this.#waiting.length === 0)) return false;
    if (this.#isCommand || this.#isDrawn) return this.#isCommand;
    this.#trigger = trigger;
    this.#waiting.push(event.key);
    return true;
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

  /** For keys in the open list. */
  press(event: Key): void {
    const isMoving = MOVING.has(event.key);
    if (isMoving && this.#isMultiple) return this.drop();
    this.#isTyped ||= isLetter(event);
    this.#isByKeys = isMoving || isLetter(event);
    if (event.key === "Tab") this.#take();
  }

  /** For the option that gets the focus: by keys it is what they have found. */
  find(option: Element): void {
    if (this.#isByKeys) this.#match = option;
  }

  point(): void {
    this.#isByKeys = false;
  }

  /** For a list that closes without a choice. */
  leave(): void {
    if (this.#isTyped) this.#take();
    else this.drop();
  }

  #take(): void {
    const option = this.#match;
    this.drop();
    if (this.#isCommand || !(option instanceof HTMLElement) || !option.isConnected) return;
    if (option.ariaSelected !== "true") option.click();
  }

  drop(): void {
    this.#isByKeys = this.#isTyped = false;
    this.#match = null;
  }
}

export const SelectTypingContext = createContext<SelectTyping>(new SelectTyping());
