import { isValidElement, type ReactNode } from "react";
import { Tooltip, TooltipContent, TooltipTrigger } from "../tooltip";

/** The name of a control, below it. */
export function ToolbarTooltip({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Tooltip>
      {isValidElement(children) ? (
        <TooltipTrigger render={children} />
      ) : (
        <TooltipTrigger render={<span className="inline-flex" />}>{children}</TooltipTrigger>
      )}
      <TooltipContent side="bottom">{label}</TooltipContent>
    </Tooltip>
  );
}
