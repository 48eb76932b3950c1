import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { ChevronDownSmall } from "@velto/ui/components/icons/16px/chevron-down-small";
import { cn } from "@velto/ui/lib/parts/cn";
import { threeDecimals } from "../summary/metrics";
import type { Pricing } from "./scenario-caches";

const NOTHING = "—";

/** What the chosen rate costs, and of what that is made up. */
export function RequiredPoints({ offer }: { offer: Pricing["market"]["rates"][number] | undefined }) {
  return (
    <Collapsible className="group/points -mx-5 -mb-5 border-t px-5 py-3 text-sm">
      <CollapsibleTrigger className="group/trigger flex w-full cursor-default items-center gap-2 font-medium">
        <ChevronDownSmall className="size-4 -rotate-90 transition-transform group-data-panel-open/trigger:rotate-0" />
        Required Points
        <span className="text-xs font-normal text-muted-foreground opacity-0 group-hover/trigger:opacity-100 group-focus-visible/trigger:opacity-100">
          <span className="group-data-panel-open/trigger:hidden">Show Details</span>
          <span className="hidden group-data-panel-open/trigger:inline">Hide Details</span>
        </span>
        <span className="ms-auto tabular-nums">{offer ? threeDecimals(offer.costPoints) : NOTHING}</span>
      </CollapsibleTrigger>
      {/* Found by the browser's search while it is closed. */}
      <CollapsiblePanel hiddenUntilFound>
        <dl className="grid grid-cols-[1fr_auto] gap-y-1.5 ps-6 pt-3 tabular-nums">
          <dt className="text-muted-foreground">Base Price</dt>
          <dd className="text-end">{offer ? threeDecimals(offer.baseCostPoints) : NOTHING}</dd>
          {offer?.adjustments.map(({ id, label, costPoints }) => (
            <div key={id} className="contents">
              <dt className="text-muted-foreground">{label}</dt>
              <dd className={cn("text-end", costPoints > 0 ? "text-app-red-foreground" : "text-app-green-foreground")}>
                {costPoints < 0 ? "−" : "+"} {threeDecimals(Math.abs(costPoints))}
              </dd>
            </div>
          ))}
          {offer?.compensation && (
            <>
              <dt className="text-muted-foreground">{offer.compensation.label}, in the Base Price</dt>
              <dd className="text-end">{threeDecimals(offer.compensation.points)}</dd>
            </>
          )}
        </dl>
      </CollapsiblePanel>
    </Collapsible>
  );
}
