import { type ComponentProps, type SyntheticEvent, useRef } from "react";

interface DialogFormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  onSubmit: () => void | Promise<void>;
}

/** The card of a wide window, or the sheet of a narrow one. */
const BODY = "[data-slot=dialog-body], [data-slot=drawer-panel]";

/** The form in a dialog, around its body and footer. Fields say themselves what they lack. */
export function DialogForm({ onSubmit, ...props }: DialogFormProps) {
  const isWaiting = useRef(false);
  const submit = async (form: HTMLFormElement) => {
    isWaiting.current = true;
    try {
      await onSubmit();
    } finally {
      isWaiting.current = false;
    }
    // The submit button may be disabled by now, which would leave the focus nowhere.
    form.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  };
  /** What is corrected until the answer is there would go with the dialog, and be stored nowhere. */
  const holdFields = (event: SyntheticEvent) => {
    if (!isWaiting.current || !(event.target as Element).closest(BODY)) return;
    const { nativeEvent } = event;
    if (nativeEvent instanceof KeyboardEvent && /^(Tab|Escape)$/.test(nativeEvent.key)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <form
      className="flex min-h-0 flex-col"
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
