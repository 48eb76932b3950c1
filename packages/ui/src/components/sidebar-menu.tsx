import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cva } from "class-variance-authority";
import {
  type ComponentProps,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from "react";
import { cn } from "../lib/parts/cn";
import { createPart, type PartProps, type Styled } from "../lib/parts/create-part";
import { Skeleton } from "./block-skeleton";
import { silenceGlyphs } from "./icons/create-icon";
import { Tooltip, TooltipContent, type TooltipContentProps, TooltipTrigger } from "./tooltip";
import { Input, type InputProps } from "./input";
import { useSidebar } from "./sidebar-context";

type Tag = "div" | "ul" | "li";

/** A part of the sidebar without behaviour, marked twice. */
function createSidebarPart<T extends Tag>(name: string, tag: T, mark: string, classes: string) {
  const Marked = createPart(name, tag, `sidebar-${mark}`, classes);
  function Part(props: PartProps<T>) {
    return <Marked data-sidebar={mark} {...props} />;
  }
  Part.displayName = name;
  return Part;
}

/** A column of icons leaves room for exactly one square button, however wide the column is. */
const INSET = "p-3 group-data-[collapsible=icon]/sidebar:px-[calc((100%-2rem)/2)]";

export const SidebarHeader = createSidebarPart("SidebarHeader", "div", "header", `flex flex-col gap-2 ${INSET}`);

export const SidebarFooter = createSidebarPart("SidebarFooter", "div", "footer", `flex flex-col gap-2 ${INSET}`);

export type SidebarInputProps = InputProps;

export function SidebarInput({ className, ...props }: SidebarInputProps) {
  return (
    <Input
      data-slot="sidebar-input"
      data-sidebar="input"
      className={cn("h-8 w-full shadow-none", className)}
      {...props}
    />
  );
}

export type SidebarContentProps = ComponentProps<"div"> & {
  /** Scrolls what doesn't fit; otherwise it is cut off. */
  scrollable?: boolean;
};

export function SidebarContent({ scrollable = true, className, ...props }: SidebarContentProps) {
  return (
    <div
      data-slot="sidebar-content"
      data-sidebar="content"
      className={cn(
        "flex min-h-0 flex-1 flex-col",
        scrollable ? "scroll-fade [scrollbar-width:none] overflow-x-hidden overflow-y-auto" : "overflow-hidden",
        className,
      )}
      {...props}
    />
  );
}

export const SidebarGroup = createSidebarPart(
  "SidebarGroup",
  "div",
  "group",
  `relative flex w-full min-w-0 flex-col ${INSET}`,
);

export type SidebarGroupLabelProps = PartProps<"div"> & {
  /** The one child becomes the label. */
  asChild?: boolean;
};

export function SidebarGroupLabel({ render, asChild = false, className, children, ...props }: SidebarGroupLabelProps) {
  const child = asChild && isValidElement(children) ? (children as ReactElement) : undefined;
  return useRender({
    defaultTagName: "div",
    render: child ?? render,
    props: mergeProps<"div">(
      {
        ["data-slot" as string]: "sidebar-group-label",
        ["data-sidebar" as string]: "group-label",
        className: cn(
          "flex h-8 shrink-0 items-center rounded-lg px-2 text-xs font-medium text-foreground/62 outline-none focus-visible:ring-2 focus-visible:ring-ring",
          "transition-[margin,opacity] duration-200 ease-kit group-data-[collapsible=icon]/sidebar:pointer-events-none group-data-[collapsible=icon]/sidebar:-mt-8 group-data-[collapsible=icon]/sidebar:opacity-0",
          "[&>svg]:size-4 [&>svg]:shrink-0",
          className,
        ),
      },
      child ? props : { ...props, children },
    ),
  });
}

export const SidebarGroupContent = createSidebarPart("SidebarGroupContent", "div", "group-content", "w-full text-sm");

export const SidebarMenu = createSidebarPart("SidebarMenu", "ul", "menu", "flex w-full min-w-0 flex-col gap-0.5");

export const SidebarMenuItem = createSidebarPart("SidebarMenuItem", "li", "menu-item", "group/menu-item relative");

const sidebarMenuButtonVariants = cva(
  [
    "peer/menu-button flex w-full min-w-0 scroll-my-12 cursor-default items-center gap-2 overflow-hidden rounded-lg p-2 text-left text-sm font-medium outline-none select-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset",
    "hover:bg-sidebar-accent hover:text-sidebar-accent-foreground active:bg-sidebar-accent active:text-sidebar-accent-foreground data-active:bg-sidebar-accent data-active:text-sidebar-accent-foreground data-popup-open:bg-sidebar-accent",
    "disabled:pointer-events-none disabled:opacity-50 aria-disabled:pointer-events-none aria-disabled:opacity-50",
    "group-has-[>[data-sidebar=menu-action]]/menu-item:pr-8 [&>span:last-child]:truncate [&>svg]:size-4 [&>svg]:shrink-0",
    "group-data-[collapsible=icon]/sidebar:mx-auto group-data-[collapsible=icon]/sidebar:size-8! group-data-[collapsible=icon]/sidebar:p-2!",
  ],
  {
    variants: {
      variant: {
        default: "",
        outline:
          "bg-background shadow-[0_0_0_1px_var(--color-sidebar-border)] hover:shadow-[0_0_0_1px_var(--color-sidebar-accent)]",
      },
      size: {
        default: "h-7.5",
        sm: "h-7 text-xs",
        lg: "h-12 group-data-[collapsible=icon]/sidebar:p-0!",
      },
    },
  },
);

type TooltipRecord = TooltipContentProps & { key?: string };

export type SidebarMenuButtonProps = Styled<useRender.ComponentProps<"button">> & {
  /** Marks the entry of the page that is shown. */
  isActive?: boolean;
  variant?: "default" | "outline";
  size?: "default" | "sm" | "lg";
  /** Shown to the right: a text, an element, or attributes of the bubble. */
  tooltip?: ReactNode | TooltipRecord;
};

const isTooltipRecord = (tooltip: ReactNode | TooltipRecord): tooltip is TooltipRecord =>
  typeof tooltip === "object" && tooltip !== null && !isValidElement(tooltip) && !(Symbol.iterator in tooltip);

function MenuButtonTooltip({ tooltip, button }: { tooltip: ReactNode | TooltipRecord; button: ReactElement }) {
  const { isMobile } = useSidebar();
  const open = useRef(false);
  const { key, ...content } = isTooltipRecord(tooltip) ? tooltip : { children: tooltip };
  return (
    <Tooltip
      disabled={isMobile}
      onOpenChange={(next, details) => {
        // A press asks a closed tooltip to close; that must not count as a change.
        if (!next && !open.current) details.cancel();
        else open.current = next;
      }}
    >
      <TooltipTrigger render={button} />
      <TooltipContent key={key} side="right" align="center" hidden={isMobile} {...content} />
    </Tooltip>
  );
}

export function SidebarMenuButton({
  render,
  isActive = false,
  variant = "default",
  size = "default",
  tooltip,
  className,
  children,
  ref,
  ...props
}: SidebarMenuButtonProps) {
  useSidebar();
  const entry = useRef<HTMLButtonElement>(null);
  // Links and the way back lead to pages whose entry may stand far below. Nothing moves under a pointer.
  useEffect(() => {
    if (isActive && !entry.current?.closest("[data-sidebar=content]:hover"))
      entry.current?.scrollIntoView({ block: "nearest" });
  }, [isActive]);
  const button = useRender({
    defaultTagName: "button",
    render,
    ref: [entry, ref ?? null],
    state: { active: isActive, size },
    props: mergeProps<"button">(
      {
        ["data-slot" as string]: "sidebar-menu-button",
        ["data-sidebar" as string]: "menu-button",
        ...(!render && { type: "button" }),
        className: cn(sidebarMenuButtonVariants({ variant, size }), className),
        ...(children !== undefined && { children: silenceGlyphs(children) }),
      },
      props,
    ),
  });
  return tooltip ? <MenuButtonTooltip tooltip={tooltip} button={button} /> : button;
}

/** Beside a small, a usual and a large entry. */
const AT_END =
  "absolute top-[0.3125rem] right-1 peer-data-[size=lg]/menu-button:top-3.5 peer-data-[size=sm]/menu-button:top-1 group-data-[collapsible=icon]/sidebar:hidden";

export type SidebarMenuActionProps = Styled<useRender.ComponentProps<"button">> & {
  /** Hides it until the entry is pointed at, or has the focus by keys. */
  showOnHover?: boolean;
};

export function SidebarMenuAction({ render, showOnHover = false, className, ...props }: SidebarMenuActionProps) {
  return useRender({
    defaultTagName: "button",
    render,
    props: mergeProps<"button">(
      {
        ["data-slot" as string]: "sidebar-menu-action",
        ["data-sidebar" as string]: "menu-action",
        ...(!render && { type: "button" }),
        className: cn(
          AT_END,
          "-m-0.5 flex size-6 cursor-default items-center justify-center rounded-md text-sidebar-foreground outline-none hover:bg-sidebar-accent hover:text-sidebar-accent-foreground focus-visible:ring-2 focus-visible:ring-ring [&>svg]:size-4 [&>svg]:shrink-0",
          "after:absolute after:-inset-2 group-data-[override-mobile=true]/sidebar:after:hidden md:after:hidden",
          showOnHover &&
            // By its own entry only: entries stand in entries.
            "peer-data-active/menu-button:text-sidebar-accent-foreground group-data-[override-mobile=true]/sidebar:not-[:hover>*]:not-[:has(:focus-visible)>*]:not-data-popup-open:opacity-0 md:not-[:hover>*]:not-[:has(:focus-visible)>*]:not-data-popup-open:opacity-0",
          className,
        ),
      },
      props,
    ),
  });
}

export const SidebarMenuBadge = createSidebarPart(
  "SidebarMenuBadge",
  "div",
  "menu-badge",
  cn(
    AT_END,
    "pointer-events-none flex h-5 min-w-5 items-center justify-center rounded-md px-1 text-xs font-medium text-sidebar-foreground tabular-nums select-none peer-data-active/menu-button:text-sidebar-accent-foreground",
  ),
);

export type SidebarMenuSkeletonProps = ComponentProps<"div"> & { showIcon?: boolean };

/** An entry that loads. Texts differ in length, so that the list looks like one. */
export function SidebarMenuSkeleton({ showIcon = false, className, ...props }: SidebarMenuSkeletonProps) {
  const [width] = useState(() => `${Math.floor(Math.random() * 40) + 50}%`);
  return (
    <div
      data-slot="sidebar-menu-skeleton"
      data-sidebar="menu-skeleton"
      className={cn("flex h-8 items-center gap-2 rounded-lg px-2", className)}
      {...props}
    >
      {showIcon && <Skeleton data-sidebar="menu-skeleton-icon" className="size-4 bg-sidebar-accent" />}
      <Skeleton
        data-sidebar="menu-skeleton-text"
        className="h-4 flex-1 bg-sidebar-accent"
        style={{ maxWidth: width }}
      />
    </div>
  );
}

export const SidebarMenuSub = createSidebarPart(
  "SidebarMenuSub",
  "ul",
  "menu-sub",
  "mx-3.5 flex min-w-0 translate-x-px flex-col gap-0.5 border-l border-sidebar-border px-2.5 py-0.5 group-data-[collapsible=icon]/sidebar:hidden",
);
