import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cn } from "@velto/ui/lib/parts/cn";
import type { PartProps } from "@velto/ui/lib/parts/create-part";
import { createSettingsPart } from "./settings-part";

/** A block that a page can render as another element. */
function createRenderedPart(name: string, classes: string) {
  function Part({ render, className, ...props }: PartProps<"div">) {
    return useRender({
      defaultTagName: "div",
      render,
      props: mergeProps<"div">({ className: cn(className, classes) }, props),
    });
  }
  Part.displayName = name;
  return Part;
}

export const SettingsCardGroup = createRenderedPart("SettingsCardGroup", "flex flex-col gap-3.5");

export const SettingsCard = createRenderedPart("SettingsCard", "flex flex-col gap-3.5");

export const SettingsCardHeader = createRenderedPart("SettingsCardHeader", "relative flex flex-col gap-1");

export const SettingsCardTitle = createSettingsPart("SettingsCardTitle", "span", "text-base font-semibold");

export const SettingsCardDescription = createSettingsPart(
  "SettingsCardDescription",
  "p",
  "text-sm text-balance text-muted-foreground",
);

export const SettingsCardAction = createSettingsPart("SettingsCardAction", "div", "absolute end-0 bottom-0");

export type SettingsCardPanelProps = PartProps<"div"> & {
  /** Whether the panel can be pressed. */
  isInteractive?: boolean;
};

/** The framed surface of a card. Its border is one hairline wide on any screen. */
export function SettingsCardPanel({
  children,
  className,
  isInteractive = false,
  render,
  ...props
}: SettingsCardPanelProps) {
  return useRender({
    defaultTagName: "div",
    render,
    state: { interactive: isInteractive },
    props: mergeProps<"div">(
      {
        className: cn(
          className,
          "group/panel relative isolate flex flex-col rounded-2xl bg-border",
          // A transparent border: at double resolution, screenshots round half a pixel of distance away.
          "before:absolute before:inset-0 before:-z-10 before:rounded-2xl before:border-(length:--hairline-width) before:border-transparent before:bg-card before:bg-clip-padding hover:data-interactive:before:opacity-80",
        ),
        children: (
          <div data-slot="settings-card-panel-content" className="flex flex-1 flex-col p-3.5">
            {children}
          </div>
        ),
      },
      props,
    ),
  });
}

/** The rows of a panel, at full width. */
export const SettingsCardList = createSettingsPart("SettingsCardList", "div", "-m-3.5 flex flex-col");

export const SettingsCardRow = createSettingsPart(
  "SettingsCardRow",
  "div",
  "relative flex min-h-15 items-center justify-between gap-6 px-3.5 py-2.5 not-first:before:absolute not-first:before:inset-x-3.5 not-first:before:top-0 not-first:before:h-(--hairline-width) not-first:before:bg-border",
  { slot: "settings-card-row", callerWins: true },
);

export const SettingsCardRowContent = createSettingsPart(
  "SettingsCardRowContent",
  "div",
  "grid min-w-0 flex-1 items-center *:not-data-[slot=settings-card-row-actions]:col-start-1 has-data-[slot=settings-card-row-actions]:grid-cols-[1fr_auto] has-data-[slot=settings-card-row-actions]:gap-x-6",
  { callerWins: true },
);

export const SettingsCardRowTitle = createSettingsPart(
  "SettingsCardRowTitle",
  "div",
  "text-sm font-medium select-none",
);

export const SettingsCardRowActions = createSettingsPart(
  "SettingsCardRowActions",
  "div",
  "col-start-2 row-span-2 row-start-1 flex items-center justify-end gap-2 nth-2:last:row-span-1",
  { slot: "settings-card-row-actions", callerWins: true },
);

export const SettingsCardRowDescription = createSettingsPart(
  "SettingsCardRowDescription",
  "p",
  "text-xs text-muted-foreground",
);

/** Shifts a bare button left, so that its text is aligned with the card's. */
export const SettingsCardFooter = createSettingsPart(
  "SettingsCardFooter",
  "div",
  "flex items-center gap-2 [&>[data-slot=button][data-variant=ghost]]:first:-ms-3",
);
