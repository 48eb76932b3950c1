import { BadgeButton } from "@velto/ui/components/badge";
import { Button } from "@velto/ui/components/button";
import { LightBulbSimple16 } from "@velto/ui/components/icons/16px/light-bulb-simple";
import { Popover } from "@velto/ui/components/popover";
import { handOverFocus } from "@velto/ui/lib/focus/hand-over-focus";
import { wholeDollarText } from "@velto/utils/money";
import { type MouseEvent, useRef, useState } from "react";
import { useCreditScoreSelection } from "./use-credit-score-selection";

/** Tells when another score model makes the loan cheaper, or the chosen one rests on old credit. */
export function CreditScoreModelAlert({ loanKey }: { loanKey: string }) {
  const { state, error, choose } = useCreditScoreSelection(loanKey);
  const [open, setOpen] = useState(false);
  const badge = useRef<HTMLButtonElement>(null);
  if (!state) return null;
  const { options, recommendedModel, savings, selection, selectionValid } = state;
  const recommendation = options.find(({ model }) => model === recommendedModel);
  const needsReview = selection !== null && !selectionValid;
  if (!needsReview && !(recommendation && savings)) return null;
  const amount = wholeDollarText(savings ?? 0);
  const accept = async ({ currentTarget }: MouseEvent) => {
    // The badge goes at once, and comes back with the reason when the choice is refused.
    const strip = badge.current?.parentElement;
    handOverFocus(currentTarget, strip?.querySelector("[id^=failure-]"), strip?.parentElement?.previousElementSibling);
    setOpen(false);
    setOpen(!(await choose(recommendation!.model)));
  };
  return (
    <Popover.Root open={open} onOpenChange={setOpen}>
      <Popover.Trigger
        ref={badge}
        render={<BadgeButton color={needsReview ? "yellow" : "blue"} className="shrink-0 whitespace-nowrap" />}
      >
        <LightBulbSimple16 aria-hidden="true" className="size-3" />
        {needsReview ? "Review Credit" : `Save ${amount}`}
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner sideOffset={8}>
          <Popover.Popup className="flex w-80 flex-col items-start gap-3">
            <Popover.Title>
              {needsReview ? "Review Credit Score Selection" : "Better Credit Score Pricing"}
            </Popover.Title>
            <Popover.Description>
              {needsReview
                ? "This selection needs current credit covering every borrower & a model supported by the loan. Review the Credit page or select an eligible model below."
                : `Use ${recommendation!.label} (${recommendation!.score}) to reduce pricing costs by ${amount} at the same rate, term & lock period.`}
            </Popover.Description>
            {recommendation && (
              <Button size="sm" onClick={(event) => void accept(event)}>
                Use {recommendation.label}
              </Button>
            )}
            {error && (
              <p role="alert" className="text-sm text-destructive-foreground">
                {error}
              </p>
            )}
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
