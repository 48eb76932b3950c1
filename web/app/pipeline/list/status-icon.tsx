import { CircleBanSign16 } from "@velto/ui/components/icons/16px/circle-ban-sign";
import { CircleCheck } from "@velto/ui/components/icons/16px/circle-check";
import { CircleHalfFill16 } from "@velto/ui/components/icons/16px/circle-half-fill";
import { CirclePlaceholderOff16 } from "@velto/ui/components/icons/16px/circle-placeholder-off";
import { Lightning16 } from "@velto/ui/components/icons/16px/lightning";
import { PaperPlaneTopRight16 } from "@velto/ui/components/icons/16px/paper-plane-top-right";
import type { Icon, IconProps } from "@velto/ui/components/icons/create-icon";
import { cn } from "@velto/ui/lib/parts/cn";
import { preloadable } from "@/lib/data/preloadable";
import { MILESTONE_COLOR, type StatusNumber } from "./milestones";
import {
  ApplicationIcon,
  CompletedIcon,
  ContactedIcon,
  CreditPulledIcon,
  DocsOutIcon,
  FundedIcon,
  PreApprovedIcon,
  ProcessingIcon,
  PurchasedIcon,
  ResubmittalIcon,
  SubmittalIcon,
} from "./milestone-icons";

const ICONS: Readonly<Record<StatusNumber, Icon>> = {
  "0": Lightning16,
  "1": PaperPlaneTopRight16,
  "2": ContactedIcon,
  "3": CreditPulledIcon,
  "4": PreApprovedIcon,
  "5": ApplicationIcon,
  "6": ProcessingIcon,
  "7": SubmittalIcon,
  "8": ResubmittalIcon,
  "9": CircleHalfFill16,
  "10": CircleCheck,
  "11": DocsOutIcon,
  "12": FundedIcon,
  "13": PurchasedIcon,
  "14": CompletedIcon,
  "15": CircleBanSign16,
  "16": CirclePlaceholderOff16,
};

const isStatusNumber = (value: unknown): value is StatusNumber =>
  typeof value === "string" && Object.hasOwn(ICONS, value);

/** The icon of an older loan's status; nothing for anything else. */
export const StatusIcon = preloadable(function StatusIcon({
  statusNumber,
  className,
  ...props
}: IconProps & { statusNumber: unknown }) {
  if (!isStatusNumber(statusNumber)) return null;
  const Glyph = ICONS[statusNumber];
  return <Glyph className={cn(className, MILESTONE_COLOR[statusNumber].icon)} {...props} />;
});
