import { cn } from "../../../lib/parts/cn";
import { createIcon, type IconProps, line } from "../create-icon";

const Chevron = createIcon("Chevron", {}, line("M6 9l6 6 6-6"));

/** 20 pixels wherever it stands; another size has to be marked important ("size-4!"). */
export function ChevronDownMedium({ className, ...props }: IconProps) {
  return <Chevron {...props} className={cn(className, "size-5")} />;
}
