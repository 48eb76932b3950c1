import type { ComponentProps } from "react";

interface DialogFormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  onSubmit: () => void | Promise<void>;
}

/** The form in a dialog, around its body and footer. Fields say themselves what they lack. */
export function DialogForm({ onSubmit, ...props }: DialogFormProps) {
  const submit = async (form: HTMLFormElement) => {
    await onSubmit();
    // The submit button may be disabled by now, which would leave the focus nowhere.
    form.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  };
  return (
    <form
      className="flex min-h-0 flex-col"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        void submit(event.currentTarget);
      }}
      {...props}
    />
  );
}
