import { useRender } from "@base-ui/react/use-render";
import {
  type ComponentProps,
  createContext,
  type ReactNode,
  use,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { cn } from "../lib/parts/cn";
import { handOverFocus } from "../lib/focus/hand-over-focus";
import { MessageScroll, type ScrollSettings, type ScrollState } from "../lib/messages/message-scroll";
import { leaveFocus } from "../lib/pointer/double-click";
import { Button, type ButtonProps } from "./button";
import { ArrowDown16 } from "./icons/16px/arrow-down";

const ScrollContext = createContext<MessageScroll | null>(null);

function useScroll(): MessageScroll {
  const scroll = use(ScrollContext);
  if (!scroll) throw new Error("MessageScroller parts must be inside MessageScrollerProvider.");
  return scroll;
}

export type MessageScrollerProviderProps = Partial<ScrollSettings> & { children?: ReactNode };

/** Holds the place of one transcript for the parts below. */
export function MessageScrollerProvider({
  autoScroll = false,
  defaultScrollPosition = "end",
  scrollPreviousItemPeek = 0,
  readTo,
  onRead,
  children,
}: MessageScrollerProviderProps) {
  const settings = { autoScroll, defaultScrollPosition, scrollPreviousItemPeek, readTo, onRead };
  const [scroll] = useState(() => new MessageScroll(settings));
  useLayoutEffect(() => scroll.configure(settings));
  return <ScrollContext value={scroll}>{children}</ScrollContext>;
}

/** Whether the transcript rests at its ends, and the way there. */
export function useMessageScroller(): ScrollState & { scrollTo: (direction: "start" | "end") => void } {
  const scroll = useScroll();
  const state = useSyncExternalStore(scroll.subscribe, scroll.getState);
  return { ...state, scrollTo: scroll.scrollTo };
}

export function MessageScroller({ className, ...props }: ComponentProps<"div">) {
  const { pending } = useMessageScroller();
  return (
    <div
      data-slot="message-scroller"
      data-pending-scroll={pending ? "" : undefined}
      className={cn(
        "group/message-scroller relative flex size-full min-h-0 flex-1 flex-col overflow-hidden",
        className,
      )}
      {...props}
    />
  );
}

export type MessageScrollerViewportProps = ComponentProps<"div"> & {
  /** Earlier messages that come in above leave what is on screen in place. */
  preserveScrollOnPrepend?: boolean;
};

export function MessageScrollerViewport({
  preserveScrollOnPrepend = false,
  className,
  ref,
  ...props
}: MessageScrollerViewportProps) {
  const scroll = useScroll();
  const { pending } = useMessageScroller();
  useLayoutEffect(() => {
    scroll.keepPlace(preserveScrollOnPrepend);
  }, [scroll, preserveScrollOnPrepend]);
  return useRender({
    defaultTagName: "div",
    ref: [scroll.setViewport, ref ?? null],
    props: {
      "data-slot": "message-scroller-viewport",
      "data-pending-scroll": pending ? "" : undefined,
      // Keyboard users scroll the transcript here.
      tabIndex: 0,
      className: cn(
        "min-h-0 flex-1 scroll-fade overflow-x-hidden overflow-y-auto overscroll-contain outline-none contain-layout focus-visible:ring-2 focus-visible:ring-ring/50 focus-visible:ring-inset [scrollbar-gutter:stable] data-autoscrolling:[&::-webkit-scrollbar-thumb]:bg-transparent data-pending-scroll:invisible",
        className,
      ),
      ...props,
    },
  });
}

export function MessageScrollerContent({ className, ref, ...props }: ComponentProps<"div">) {
  const scroll = useScroll();
  return useRender({
    defaultTagName: "div",
    ref: [scroll.setContent, ref ?? null],
    props: {
      "data-slot": "message-scroller-content",
      className: cn("flex min-h-full flex-col gap-6", className),
      ...props,
    },
  });
}

export type MessageScrollerItemProps = ComponentProps<"div"> & {
  /** The same for as long as the entry exists. */
  messageId?: string;
  /** Marks a place at which the transcript may open. */
  scrollAnchor?: boolean;
};

/** One entry. Out of view it isn't drawn, and keeps the height it had. */
export function MessageScrollerItem({
  messageId,
  scrollAnchor = false,
  className,
  ...props
}: MessageScrollerItemProps) {
  return (
    <div
      data-slot="message-scroller-item"
      data-message-id={messageId}
      data-scroll-anchor={scrollAnchor ? "" : undefined}
      className={cn(
        "shrink-0 [overflow-clip-margin:1.25rem] [contain-intrinsic-size:auto_10rem] [content-visibility:auto]",
        className,
      )}
      {...props}
    />
  );
}

export type MessageScrollerButtonProps = ButtonProps & { direction?: "start" | "end" };

/** Floats over the transcript and leads to its end, for as long as that is out of view. */
export function MessageScrollerButton({
  direction = "end",
  variant = "secondary",
  size = "icon-sm",
  render = <Button variant={variant} size={size} />,
  className,
  onClick,
  children,
  ...props
}: MessageScrollerButtonProps) {
  const { atStart, atEnd, pending, scrollTo } = useMessageScroller();
  const active = !pending && !(direction === "end" ? atEnd : atStart);
  return useRender({
    defaultTagName: "button",
    render,
    props: {
      "data-slot": "message-scroller-button",
      "data-direction": direction,
      "data-variant": variant,
      "data-size": size,
      "data-active": String(active),
      tabIndex: active ? undefined : -1,
      "aria-hidden": active ? undefined : true,
      className: cn(
        "absolute left-1/2 z-10 -translate-x-1/2 border-border shadow-md transition-[translate,scale,opacity] duration-200 ease-[cubic-bezier(0.23,1,0.32,1)] rtl:right-1/2 rtl:left-auto rtl:translate-x-1/2",
        "data-[active=false]:pointer-events-none data-[active=false]:scale-95 data-[active=false]:opacity-0 data-[active=false]:duration-400 data-[active=false]:ease-[cubic-bezier(0.7,0,0.84,0)]",
        direction === "end"
          ? "bottom-4 data-[active=false]:translate-y-full"
          : "top-4 data-[active=false]:-translate-y-full",
        className,
      ),
      onMouseDown: leaveFocus,
      onClick: (event: Parameters<NonNullable<ButtonProps["onClick"]>>[0]) => {
        onClick?.(event);
        if (event.defaultPrevented) return;
        scrollTo(direction);
        const scroller = event.currentTarget.closest("[data-slot=message-scroller]");
        handOverFocus(event.currentTarget, scroller?.querySelector("[data-slot=message-scroller-viewport]"));
      },
      children: children ?? (
        <>
          <ArrowDown16 aria-hidden="true" className={cn("size-4", direction === "start" && "rotate-180")} />
          <span className="sr-only">{direction === "end" ? "Scroll to end" : "Scroll to start"}</span>
        </>
      ),
      ...props,
    },
  });
}
