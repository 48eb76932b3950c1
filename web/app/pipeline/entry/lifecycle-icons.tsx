import {
  LOAN_GROUP_ICON_COLORS,
  LOAN_STATE_ICON_COLORS,
  type LoanSalesMilestone,
  type LoanStage,
  type LoanState,
} from "@velto/loan/loan-lifecycle";
import { cn } from "@velto/ui/lib/parts/cn";
import {
  BadgeCheck,
  Circle,
  CircleCheck,
  CircleDashed,
  CircleDot,
  CircleMinus,
  CirclePause,
  CircleSlash,
  CircleX,
  Files,
  FileText,
  Handshake,
  type LucideIcon,
  type LucideProps,
  MessageCircle,
  PenLine,
  PhoneOutgoing,
  Presentation,
  ScanEye,
} from "lucide-react";
import { preloadable } from "@/lib/data/preloadable";

const STAGE_ICONS: Record<LoanStage, LucideIcon> = {
  lead: Circle,
  application: FileText,
  processing: Files,
  underwriting: ScanEye,
  closing: PenLine,
  postClosing: CircleCheck,
};

const STATE_ICONS: Record<LoanState, LucideIcon> = {
  active: CircleDot,
  paused: CirclePause,
  completed: CircleCheck,
  denied: CircleX,
  withdrawn: CircleMinus,
  closedIncomplete: CircleSlash,
  approvedNotAccepted: CircleDashed,
};

const SALES_ICONS: Record<LoanSalesMilestone, LucideIcon> = {
  new: CircleDashed,
  attempted: PhoneOutgoing,
  contacted: MessageCircle,
  qualified: BadgeCheck,
  presented: Presentation,
  committed: Handshake,
};

/** A colour among the caller's classes replaces the value's own. */
const draw = (Icon: LucideIcon, color: string, { className, ...props }: LucideProps) => (
  <Icon data-slot="icon" size={16} className={cn(color, className)} {...props} />
);

export const LoanStageIcon = preloadable(function LoanStageIcon({
  stage,
  ...props
}: LucideProps & { stage: LoanStage }) {
  return draw(STAGE_ICONS[stage], LOAN_GROUP_ICON_COLORS[stage], props);
});

export const LoanStateIcon = preloadable(function LoanStateIcon({
  state,
  ...props
}: LucideProps & { state: LoanState }) {
  return draw(STATE_ICONS[state], LOAN_STATE_ICON_COLORS[state], props);
});

export const LoanSalesIcon = preloadable(function LoanSalesIcon({
  milestone,
  ...props
}: LucideProps & { milestone: LoanSalesMilestone }) {
  return draw(SALES_ICONS[milestone], LOAN_GROUP_ICON_COLORS[milestone], props);
});
