import { Button } from "@velto/ui/components/button";
import type { ReactNode } from "react";
import { useFormContext } from "./contexts";

export type SubscribeButtonProps = {
  label: ReactNode;
  /** Keeps the button busy while work outside the form is still going on. */
  isPending?: boolean;
};

/** Submits the surrounding form, once at a time. */
export function SubscribeButton({ label, isPending = false }: SubscribeButtonProps) {
  const form = useFormContext();
  return (
    <form.Subscribe selector={({ isSubmitting }) => isSubmitting}>
      {(isSubmitting) => (
        <Button type="submit" loading={isSubmitting || isPending} disabled={isSubmitting}>
          {label}
        </Button>
      )}
    </form.Subscribe>
  );
}
