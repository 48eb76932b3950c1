import { Button } from "@velto/ui/components/button";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { firstClick } from "@velto/ui/lib/pointer/first-click";
import type { ReactElement } from "react";

interface DetailActionProps {
  label: string;
  icon: ReactElement;
  onClick?: () => void;
  /** In place of the button, for links. */
  render?: ReactElement;
}

/** A control in the heading of a conversation or a thread. */
export function DetailAction({ label, icon, onClick, render }: DetailActionProps) {
  return (
    <Tip>
      <TipTrigger
        render={
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={label}
            onClick={onClick && firstClick(onClick)}
            render={render}
          />
        }
      >
        {icon}
      </TipTrigger>
      <TipPopup side="bottom">{label}</TipPopup>
    </Tip>
  );
}
