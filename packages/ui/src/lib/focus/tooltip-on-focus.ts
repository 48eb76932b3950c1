import type { Tooltip } from "@base-ui/react/tooltip";

const POPUP = "[data-base-ui-portal]";

/** The focus comes back from what a control has opened, or from nowhere because that is gone. */
function isReturning({ event, reason }: Tooltip.Root.ChangeEventDetails): boolean {
  if (reason !== "trigger-focus" || !(event instanceof FocusEvent)) return false;
  const { target, relatedTarget } = event;
  if (!(relatedTarget instanceof Element)) return true;
  const popup = relatedTarget.closest(POPUP);
  return popup !== null && !popup.contains(target as Node);
}

type Change = NonNullable<Tooltip.Root.Props["onOpenChange"]>;

/**
 * For tooltips, which name what the pointer or the Tab key arrives at. Over a control that gets the focus back they would
 * stay, and cover the page, for as long as it keeps the focus.
 */
export const ignoreReturningFocus =
  (change?: Change): Change =>
  (isOpen, details) => {
    if (isOpen && isReturning(details)) details.cancel();
    else change?.(isOpen, details);
  };
