import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { type ReactNode, useEffect, useRef } from "react";
import { DialogForm } from "@/components/form/dialog-form";

interface WizardStepProps {
  /** The others stay in the page, so that going back finds everything as it was left. */
  isCurrent: boolean;
  /** Checks what was entered. */
  onSubmit: () => Promise<void>;
  footer: ReactNode;
  children: ReactNode;
}

export function WizardStep({ isCurrent, onSubmit, footer, children }: WizardStepProps) {
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isCurrent) body.current?.querySelector<HTMLElement>("input, button")?.focus();
  }, [isCurrent]);
  return (
    <DialogForm hidden={!isCurrent} onSubmit={onSubmit}>
      <DialogBody>
        <div ref={body} className="flex flex-col gap-5">
          {children}
        </div>
      </DialogBody>
      <DialogFooter>{footer}</DialogFooter>
    </DialogForm>
  );
}
