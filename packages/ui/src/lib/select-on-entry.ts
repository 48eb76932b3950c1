import type { FocusEvent, MouseEvent } from "react";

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
    const input = event.currentTarget;
    if (input.dataset.autoSelected === "true") return;
    event.preventDefault();
    // Released soon after an earlier press, Chromium would still place the caret.
    input.addEventListener("mouseup", (release) => release.preventDefault(), { once: true });
    input.focus();
    selectOnce(input);
  },
  onBlur: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
    delete currentTarget.dataset.autoSelected;
  },
};
