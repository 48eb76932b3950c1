import { Button, type ButtonProps } from "@velto/ui/components/button";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";

/** A small button below a message; its tip says what it does. */
export function MessageActionButton({ tooltip, children, ...props }: ButtonProps & { tooltip: string }) {
  return (
    <Tip>
      <TipTrigger render={<Button variant="ghost" size="icon-xs" aria-label={tooltip} {...props} />}>
        {children}
      </TipTrigger>
      <TipPopup>{tooltip}</TipPopup>
    </Tip>
  );
}
