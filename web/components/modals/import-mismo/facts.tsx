import {
  Collapsible,
  CollapsibleArrow,
  CollapsibleContent,
  CollapsibleTrigger,
} from "@velto/ui/components/collapsible";
import { PropertyList, PropertyListDetails, PropertyListTerm } from "@velto/ui/components/property-list";
import { Fragment, type ReactNode } from "react";

export type Fact = readonly [term: string, details: ReactNode];

export function Facts({ facts }: { facts: readonly Fact[] }) {
  return (
    <PropertyList>
      {facts.map(([term, details], index) => (
        <Fragment key={index}>
          <PropertyListTerm className="truncate">{term}</PropertyListTerm>
          <PropertyListDetails className="wrap-anywhere">
            {details || <span className="text-muted-foreground">Not provided</span>}
          </PropertyListDetails>
        </Fragment>
      ))}
    </PropertyList>
  );
}

interface FactsSectionProps {
  title: string;
  /** How many things the section holds. */
  count: number;
  /** What each of them is, with lines between them; or all of them in one list. */
  groups: readonly (readonly Fact[])[];
  /** Stands there when there is nothing. */
  empty?: string;
}

/** Closed at first; its title says how much is in it. */
export function FactsSection({ title, count, groups, empty }: FactsSectionProps) {
  return (
    <Collapsible className="border-t">
      <CollapsibleTrigger className="focus-visible:ring-ring/50 flex h-10 items-center justify-between gap-2 rounded-lg text-start text-sm font-medium outline-none focus-visible:ring-3">
        {title} ({count})
        <CollapsibleArrow className="text-muted-foreground" />
      </CollapsibleTrigger>
      <CollapsibleContent>
        <div className="flex flex-col gap-3 pb-3">
          {count === 0 && <p className="text-muted-foreground">{empty}</p>}
          {count > 0 &&
            groups.map((facts, index) => (
              <div key={index} className="not-first:border-t not-first:pt-3">
                <Facts facts={facts} />
              </div>
            ))}
        </div>
      </CollapsibleContent>
    </Collapsible>
  );
}
