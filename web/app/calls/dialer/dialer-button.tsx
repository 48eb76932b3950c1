import { Item, ItemActions, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps, ReactNode } from "react";

interface DialerButtonProps extends Omit<ComponentProps<"button">, "title"> {
  icon: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  /** An icon that shows what a click does. */
  action?: ReactNode;
}

/** The dialer's row at the foot of the sidebar. */
export function DialerButton({ icon, title, description, action, className, ...props }: DialerButtonProps) {
  return (
    <Item
      size="sm"
      className={cn(
        "w-full flex-nowrap gap-1 rounded-xl px-[7px] py-1 text-left text-sidebar-foreground corner-squircle select-none hover:bg-sidebar-accent",
        className,
      )}
      render={<button type="button" {...props} />}
    >
      <ItemMedia aria-hidden className="-ml-1 size-6 [&_svg]:size-4">
        {icon}
      </ItemMedia>
      <ItemContent className="gap-0">
        <ItemTitle>
          <span className="truncate">{title}</span>
        </ItemTitle>
        {description && <ItemDescription className="line-clamp-1 text-xs">{description}</ItemDescription>}
      </ItemContent>
      {action && <ItemActions className="[&_svg]:size-4">{action}</ItemActions>}
    </Item>
  );
}
