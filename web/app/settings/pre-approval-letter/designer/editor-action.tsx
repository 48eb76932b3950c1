import { Button, type ButtonProps } from "@velto/ui/components/button";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";

/** A small button with an icon, and its name as a tip. */
export function EditorAction({ label, children, ...props }: ButtonProps & { label: string }) {
  return (
    <Tip>
      <TipTrigger render={<Button size="icon-sm" variant="ghost" aria-label={label} {...props} />}>
        {children}
      </TipTrigger>
      <TipPopup side="bottom">{label}</TipPopup>
    </Tip>
  );
}
