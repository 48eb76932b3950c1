import { ScrollArea as ScrollAreaPrimitive } from "@base-ui/react/scroll-area";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";

/** Root of a scrolling area whose parts the screen places itself. */
export function ScrollAreaRoot({
  className,
  children,
  scrollBarClassName,
  ...props
}: Styled<ScrollAreaPrimitive.Root.Props> & {
  /** Class list of its vertical bar. */
  scrollBarClassName?: string;
}) {
  return (
    <ScrollAreaPrimitive.Root
      data-slot="scroll-area"
      className={cn("relative flex min-h-0 flex-1 flex-col", className)}
      {...props}
    >
      {children}
      <ScrollBar className={scrollBarClassName} />
    </ScrollAreaPrimitive.Root>
  );
}

export function ScrollAreaViewport({ className, ...props }: Styled<ScrollAreaPrimitive.Viewport.Props>) {
  return (
    <ScrollAreaPrimitive.Viewport
      data-slot="scroll-area-viewport"
      // The browser stops at it only where nothing in it takes the focus.
      tabIndex={undefined}
      className={cn(
        className,
        "scroll-fade size-full rounded-[inherit] transition-[color,box-shadow] outline-none focus-visible:ring-3 focus-visible:ring-ring/50 focus-visible:outline-1 focus-visible:outline-ring focus-visible:outline-solid",
      )}
      {...props}
    />
  );
}

export function ScrollAreaContent(props: Styled<ScrollAreaPrimitive.Content.Props>) {
  return <ScrollAreaPrimitive.Content {...props} />;
}

export function ScrollBar({
  className,
  orientation = "vertical",
  ...props
}: Styled<ScrollAreaPrimitive.Scrollbar.Props>) {
  return (
    <>
      <ScrollAreaPrimitive.Scrollbar
        data-slot="scroll-area-scrollbar"
        data-orientation={orientation}
        orientation={orientation}
        className={cn(
          "group/bar flex touch-none p-px transition-colors select-none data-[orientation=horizontal]:h-2.5 data-[orientation=horizontal]:flex-col data-[orientation=horizontal]:border-t data-[orientation=horizontal]:border-t-transparent data-[orientation=vertical]:h-full data-[orientation=vertical]:w-[7px] data-[orientation=vertical]:border-l data-[orientation=vertical]:border-l-transparent",
          className,
        )}
        {...props}
      >
        <ScrollAreaPrimitive.Thumb
          data-slot="scroll-area-thumb"
          className="relative flex-1 rounded-full bg-border opacity-0 transition-opacity duration-150 ease-kit group-data-hovering/bar:opacity-100 group-data-scrolling/bar:opacity-100 data-scrolling:opacity-100"
        />
      </ScrollAreaPrimitive.Scrollbar>
      <ScrollAreaPrimitive.Corner />
    </>
  );
}
