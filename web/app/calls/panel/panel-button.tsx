import { Button, type ButtonProps } from "@velto/ui/components/button";
import { Tooltip, TooltipContent, TooltipTrigger } from "@velto/ui/components/tooltip";

interface PanelButtonProps extends Omit<ButtonProps, "size"> {
  label: string;
}

/** A control of a call: an icon with its name as tooltip. */
export function PanelButton({ label, disabled, ...props }: PanelButtonProps) {
  return (
    <Tooltip>
      {/* A disabled button reports no pointer events, so the tooltip is attached to the element around it. */}
      <TooltipTrigger render={<span className="inline-flex" />}>
        <Button size="icon" variant="secondary" aria-label={label} disabled={disabled} {...props} />
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}
