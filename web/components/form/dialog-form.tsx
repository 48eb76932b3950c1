import type { ComponentProps, SyntheticEvent } from "react";

interface DialogFormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  onSubmit: () => void | Promise<void>;
}

/** The form in a dialog, around its body and, at the end, its footer. Fields say themselves what they lack. */
export function DialogForm({ onSubmit, ...props }: DialogFormProps) {
  const submit = async (form: HTMLFormElement) => {
    form.ariaBusy = "true";
    try {
      await onSubmit();
    } finally {
      form.ariaBusy = null;
    }
    // The submit button may be disabled by now, which would leave the focus nowhere.
    form.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  };
  /** What is corrected until the answer is there would go with the dialog, and be stored nowhere. */
  const holdFields = (event: SyntheticEvent<HTMLFormElement>) => {
    const { currentTarget: form, nativeEvent } = event;
    const target = event.target as Element;
    // The buttons go on working, and a popup isn't within the form.
    if (!form.ariaBusy || !form.contains(target) || form.lastElementChild?.contains(target)) return;
    if (nativeEvent instanceof KeyboardEvent && /^(Tab|Escape)$/.test(nativeEvent.key)) return;
    event.stopPropagation();
    // A press still moves the focus: after a refusal somebody goes on there.
    if (event.type !== "mousedown" || !target.closest("input, textarea, button")) event.preventDefault();
  };
  return (
    <form
      // Fields that take nothing look so, unless the answer comes at once.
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
