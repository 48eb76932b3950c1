import { Tabs as TabsPrimitive } from "@base-ui/react/tabs";
import { type MotionValue, useMotionValue, useMotionValueEvent, useReducedMotion, useSpring } from "motion/react";
import * as motion from "motion/react-client";
import { type PointerEvent, useRef } from "react";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";

export const Tabs = dressPart(
  "Tabs",
  TabsPrimitive.Root,
  "tabs",
  "flex w-full flex-col gap-2 data-[orientation=vertical]:flex-row",
);

type Variant = "default" | "underline";

const SPRING = { stiffness: 500, damping: 52, mass: 0.75 };

/** How far each edge of the indicator gives way to a pointer beside it. */
export function getStretch(pointer: number, box: { left: number; right: number }): { left: number; right: number } {
  const lean = (distance: number) => (distance > 0 ? -Math.min(distance * 0.12, 4) : 0);
  return { left: lean(box.left - pointer), right: lean(pointer - box.right) };
}

/** Lies over the active tab and leans towards a mouse beside it. */
function Indicator({ pointer, variant }: { pointer: MotionValue<number | null>; variant: Variant }) {
  const box = useRef<HTMLSpanElement>(null);
  const left = useSpring(0, SPRING);
  const right = useSpring(0, SPRING);
  const still = useReducedMotion();

  useMotionValueEvent(pointer, "change", (x) => {
    const edges = box.current?.getBoundingClientRect();
    const stretch = x !== null && edges && !still ? getStretch(x, edges) : { left: 0, right: 0 };
    left.set(stretch.left);
    right.set(stretch.right);
  });

  return (
    <TabsPrimitive.Indicator
      ref={box}
      data-slot="tab-indicator"
      className={cn(
        "pointer-events-none absolute bottom-0 left-0 h-(--active-tab-height) w-(--active-tab-width) translate-x-(--active-tab-left) -translate-y-(--active-tab-bottom) transition-[width,translate] duration-200 ease-in-out",
        variant === "default"
          ? "-z-1"
          : "z-10 data-[orientation=horizontal]:h-0.5 data-[orientation=horizontal]:translate-y-px data-[orientation=vertical]:w-0.5 data-[orientation=vertical]:-translate-x-px",
      )}
    >
      <motion.span
        className={cn(
          "absolute inset-y-0",
          variant === "default" ? "rounded-full bg-background shadow-sm dark:bg-input" : "bg-primary",
        )}
        style={{ left, right }}
      />
    </TabsPrimitive.Indicator>
  );
}

export type TabsListProps = Styled<TabsPrimitive.List.Props> & {
  /** A pill on a track, or a line under the active tab. */
  variant?: Variant;
};

export function TabsList({
  variant = "default",
  className,
  children,
  onPointerEnter,
  onPointerMove,
  onPointerLeave,
  onPointerCancel,
  ...props
}: TabsListProps) {
  /** Place of a mouse over the list; fingers and pens leave the indicator alone. */
  const pointer = useMotionValue<number | null>(null);
  const follow = (event: PointerEvent) => {
    if (event.pointerType === "mouse") pointer.set(event.clientX);
  };
  return (
    <TabsPrimitive.List
      data-slot="tabs-list"
      data-variant={variant}
      className={cn(
        "group/tabs-list relative isolate flex w-fit items-center gap-x-0.5 text-muted-foreground data-[orientation=vertical]:flex-col",
        variant === "default"
          ? "rounded-full bg-muted p-0.5 data-[orientation=vertical]:rounded-2xl"
          : "data-[orientation=horizontal]:py-1 data-[orientation=vertical]:px-1 *:data-[slot=tabs-tab]:hover:bg-accent",
        className,
      )}
      onPointerEnter={(event) => {
        follow(event);
        onPointerEnter?.(event);
      }}
      onPointerMove={(event) => {
        follow(event);
        onPointerMove?.(event);
      }}
      onPointerLeave={(event) => {
        pointer.set(null);
        onPointerLeave?.(event);
      }}
      onPointerCancel={(event) => {
        pointer.set(null);
        onPointerCancel?.(event);
      }}
      {...props}
    >
      {children}
      <Indicator pointer={pointer} variant={variant} />
    </TabsPrimitive.List>
  );
}

export function TabsTab({ className, ...props }: Styled<TabsPrimitive.Tab.Props>) {
  return (
    <TabsPrimitive.Tab
      data-slot="tabs-tab"
      className={cn(
        className,
        "relative flex h-8 flex-1 shrink-0 cursor-default items-center justify-center gap-1.5 rounded-full px-3 text-sm font-medium whitespace-nowrap outline-none select-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring data-active:text-foreground data-disabled:pointer-events-none data-disabled:opacity-64 data-[orientation=vertical]:w-full data-[orientation=vertical]:flex-none data-[orientation=vertical]:justify-start [&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
      )}
      {...props}
    />
  );
}

export const TabsPanel = dressPart(
  "TabsPanel",
  TabsPrimitive.Panel,
  "tabs-content",
  "flex-1 rounded-lg outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset",
);
