import type { FocusEvent, MouseEvent } from "react";

function press(event: MouseEvent<HTMLInputElement>) {
  const input = event.currentTarget;
  event.preventDefault();
  // Released soon after an earlier press, Chromium would still place the caret.
  input.addEventListener("mouseup", (release) => release.preventDefault(), { once: true });
  input.focus();
}

function selectOnce(input: HTMLInputElement) {
  input.select();
  input.dataset.autoSelected = "true";
}

/** For an input whose value is replaced more often than changed: the first press or tab into it selects it all, further presses place the caret. */
export const SELECT_ON_ENTRY = {
  // Inputs that format their text tell of `onFocus` later, when the first digits may stand already.
  onFocusCapture: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
    if (currentTarget.dataset.autoSelected !== "true") selectOnce(currentTarget);
  },
  onMouseDown: (event: MouseEvent<HTMLInputElement>) => {
    if (event.currentTarget.dataset.autoSelected === "true") return;
    press(event);
    selectOnce(event.currentTarget);
  },
  onBlur: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
    delete currentTarget.dataset.autoSelected;
  },
};

/** The `ref` of an input that opens with a text to replace: what is typed at once would be added to it. */
export const selectOnArrival = (input: HTMLInputElement | null): void => input?.select();

/** A ZIP code may have four digits more, which hardly anybody knows. */
const isFull = ({ value, maxLength, inputMode }: HTMLInputElement): boolean =>
  (maxLength > 0 && value.length >= maxLength) || (inputMode === "numeric" && /^\d{5}$/.test(value));

/** For a press on a text into which nothing more fits: what is typed next is another one, and would be ignored. */
export function selectWhenFull(event: MouseEvent<HTMLInputElement>) {
  const input = event.currentTarget;
  if (document.activeElement === input || input.readOnly || !isFull(input)) return;
  press(event);
  input.select();
}
