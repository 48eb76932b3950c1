import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { Refusal } from "@velto/ui/components/refusal";
import type { ReactNode } from "react";
import { DialogForm } from "@/components/form/dialog-form";

interface LoginFormProps {
  form: { handleSubmit(): Promise<void> };
  /** Why the last attempt was refused. */
  error?: string | null | undefined;
  /** The buttons. */
  footer: ReactNode;
  children: ReactNode;
}

/** The form of a login dialog: its fields, the last error, and its buttons. */
export const LoginForm = ({ form, error, footer, children }: LoginFormProps) => (
  <DialogForm onSubmit={() => form.handleSubmit()}>
    <DialogBody className="flex flex-col gap-5">
      {children}
      <Refusal>{error}</Refusal>
    </DialogBody>
    <DialogFooter>{footer}</DialogFooter>
  </DialogForm>
);

/** Keeps password managers from filling in the member's own login. */
export const FOREIGN_LOGIN = { "data-1p-ignore": true } as const;
