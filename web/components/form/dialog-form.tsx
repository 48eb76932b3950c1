import type { ComponentProps, SyntheticEvent } from "react";

interface DialogFormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  onSubmit: () => void | Promise<void>;
}

/**
 * The form in a dialog, around the dialog's body and, as the last child, its footer. Fields report their own errors.
 */
export function DialogForm({ onSubmit, ...props }: DialogFormProps) {
  const submit = async (form: HTMLFormElement) => {
    form.ariaBusy = "true";
    try {
      await onSubmit();
    } finally {
      form.ariaBusy = null;
    }
    // The submit button may be disabled now and would lose the focus.
    form.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  };
  /** Blocks the fields until the backend answers: a correction made meanwhile would be lost with the dialog. */
  const holdFields = (event: SyntheticEvent<HTMLFormElement>) => {
    const { currentTarget: form, nativeEvent } = event;
    const target = event.target as Element;
    // The footer's buttons keep working, and popups aren't inside the form.
    if (!form.ariaBusy || !form.contains(target) || form.lastElementChild?.contains(target)) return;
    if (nativeEvent instanceof KeyboardEvent && /^(Tab|Escape)$/.test(nativeEvent.key)) return;
    event.stopPropagation();
    // A press still moves the focus, so that the member can go on there after a refusal.
    if (event.type !== "mousedown" || !target.closest("input, textarea, button")) event.preventDefault();
  };
  return (
    <form
      // Blocked fields look disabled, unless the answer comes at once.
      className="flex min-h-0 flex-col aria-busy:*:not-last:opacity-64 aria-busy:*:not-last:transition-opacity aria-busy:*:not-last:delay-300"
      noValidate
      onKeyDownCapture={holdFields}
      onPasteCapture={holdFields}
      onMouseDownCapture={holdFields}
      onClickCapture={holdFields}
      onSubmit={(event) => {
        event.preventDefault();
        void submit(event.currentTarget);
      }}
      {...props}
    />
  );
}
