import { Popover } from "@base-ui/react/popover";
import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import type { ComponentProps, ReactNode, Ref } from "react";
import { cn } from "../../lib/parts/cn";
import { createPart, type Styled } from "../../lib/parts/create-part";
import { ScrollArea } from "../fade-scroll-area";
import { menuPopupClassName } from "../menu";
import { useComposerAnchorContext } from "./context";
import type { ComposerItem as Item } from "./query";
import { useComposerItem, useComposerSuggestionsContext } from "./suggestions";

export type ComposerPopupProps = Styled<Popover.Popup.Props> &
  Pick<Popover.Positioner.Props, "anchor" | "side" | "align" | "sideOffset" | "alignOffset"> & {
    positionerClassName?: string;
    portalProps?: Popover.Portal.Props;
  };

/** Holds the suggestions, beside the whole composer. The focus stays in the text. */
export function ComposerPopup({
  anchor,
  side = "top",
  align = "start",
  sideOffset = 4,
  alignOffset,
  positionerClassName,
  portalProps,
  className,
  ...props
}: ComposerPopupProps) {
  const frame = useComposerAnchorContext();
  const isInside = useComposerSuggestionsContext() !== null;
  return (
    <Popover.Portal {...portalProps}>
      <Popover.Positioner
        data-slot="composer-positioner"
        anchor={anchor ?? frame}
        className={cn("z-50 w-(--anchor-width) max-w-(--available-width)", positionerClassName)}
        {...{ side, align, sideOffset, alignOffset }}
      >
        <Popover.Popup
          data-slot="composer-popup"
          initialFocus={false}
          finalFocus={false}
          className={cn(menuPopupClassName, "block", className)}
          {...(isInside && { role: "presentation" })}
          {...props}
        />
      </Popover.Positioner>
    </Popover.Portal>
  );
}

export type ComposerListProps = Omit<Styled<ComponentProps<"div">>, "children"> & {
  /** Rows, or what draws one for each suggestion. */
  children?: ReactNode | ((item: never) => ReactNode);
};

export function ComposerList({ className, children, ...props }: ComposerListProps) {
  const suggestions = useComposerSuggestionsContext();
  const behaviour = suggestions && {
    ref: suggestions.registerList,
    id: suggestions.listId,
    role: "listbox",
    "aria-label": "Suggestions",
  };
  const rows = typeof children === "function" ? suggestions?.items.map((item) => children(item as never)) : children;
  return (
    <ScrollArea className="h-auto [&_[data-slot=scroll-area-scrollbar]:not([data-scrolling])]:opacity-0 [&_[data-slot=scroll-area-viewport]]:max-h-[min(var(--available-height),16rem)]">
      <div data-slot="composer-list" className={className} {...behaviour} {...props}>
        {rows}
      </div>
    </ScrollArea>
  );
}

export type ComposerItemProps = Styled<
  useRender.ComponentProps<"button", { disabled: boolean; highlighted: boolean }>
> & {
  value: Item;
};

/** One suggestion. */
export function ComposerItem({
  value,
  disabled: given = false,
  className,
  render,
  ref,
  ...props
}: Omit<ComposerItemProps, "value"> & { value: Item }) {
  const disabled = given || value.disabled === true;
  const item = useComposerItem(value, disabled);
  const own = {
    "data-slot": "composer-item",
    disabled: disabled || undefined,
    ...(!render && { type: "button" as const }),
    className: cn(
      "flex min-h-8 w-full cursor-default items-center gap-2 rounded-lg px-3 py-1.5 text-left text-sm outline-none data-disabled:pointer-events-none data-disabled:opacity-50 data-highlighted:bg-accent [&_svg]:size-4 [&_svg]:shrink-0",
      className,
    ),
  };
  return useRender({
    defaultTagName: "button",
    render: render as useRender.RenderProp<{ disabled: boolean; highlighted: boolean }>,
    ref: [item.ref, ref ?? null] as Ref<HTMLButtonElement>[],
    state: { disabled, highlighted: item.highlighted },
    props: mergeProps<"button">(
      own as ComponentProps<"button">,
      item.props as ComponentProps<"button">,
      props as ComponentProps<"button">,
    ),
  });
}

/** Says that a search runs, found nothing or failed. Takes no room without words. */
export const ComposerStatus = createPart(
  "ComposerStatus",
  "div",
  "composer-status",
  "px-3 py-1.5 text-sm text-muted-foreground empty:hidden",
  { role: "status" },
);
