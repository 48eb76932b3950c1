import { TipCreateHandle } from "@velto/ui/components/tip";
import type { ReactNode } from "react";

/** The buttons of a loan's bar share one tooltip, which moves from one to the next. */
export const loanActionsTooltipHandle = TipCreateHandle<ReactNode>();
