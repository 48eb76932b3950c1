import { SidebarMenuButton, type SidebarMenuButtonProps } from "@velto/ui/components/sidebar";
import { cn } from "@velto/ui/lib/parts/cn";

/** A square of the rail; its tooltip names it. */
export function RailButton({ className, ...props }: SidebarMenuButtonProps) {
  return (
    <SidebarMenuButton
      className={cn(
        "mx-auto size-10 justify-center rounded-xl text-muted-foreground [&>svg]:size-5 data-active:text-foreground",
        className,
      )}
      {...props}
    />
  );
}
