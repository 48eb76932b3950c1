import type { ComponentProps } from "react";

interface DialogFormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  onSubmit: () => void | Promise<void>;
}

/** The form in a dialog, around its body and footer. Fields say themselves what they lack. */
export const DialogForm = ({ onSubmit, ...props }: DialogFormProps) => (
  <form
    className="flex min-h-0 flex-col"
    noValidate
    onSubmit={(event) => {
      event.preventDefault();
      void onSubmit();
    }}
    {...props}
  />
);
