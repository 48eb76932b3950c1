import { TipCreateHandle } from "@velto/ui/components/tip";

/** The buttons of a loan's bar share one tooltip, which moves from one to the next. */
export const loanActionsTooltipHandle = TipCreateHandle<string>();
