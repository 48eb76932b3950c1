import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, useEffect, useRef } from "react";
import { followCrumbs } from "./crumb-motion";

/** The heading row of a column: of the page, its sidebar or its inspector. Together they form one line. */
export function TopBar({ className, ...props }: ComponentProps<"div">) {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => followCrumbs(bar.current!), []);
  return (
    <div
      ref={bar}
      data-slot="top-bar"
      className={cn("flex h-14 w-full min-w-0 shrink-0 items-center gap-2 border-b px-5", className)}
      {...props}
    />
  );
}

/** Marks a piece of the bar that moves smoothly when the crumbs beside it change. */
export function TopBarItem(props: ComponentProps<"div">) {
  return <div data-top-bar-item="" {...props} />;
}

/** The row below a top bar, for tabs and filters. */
export function TopBarSecondary({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-top-bar-secondary=""
      className={cn("flex h-14 w-full min-w-0 shrink-0 items-center border-b px-3", className)}
      {...props}
    />
  );
}
