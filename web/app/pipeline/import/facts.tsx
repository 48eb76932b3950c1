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
  /** Either one list for each of them, or one for all. Asked for when the section is opened. */
  groups: () => readonly (readonly Fact[])[];
  /** Shown in a section without facts. */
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
        {count === 0 ? <p className="text-muted-foreground pb-3">{empty}</p> : <FactGroups groups={groups} />}
      </CollapsibleContent>
    </Collapsible>
  );
}

function FactGroups({ groups }: Pick<FactsSectionProps, "groups">) {
  return (
    <div className="flex flex-col gap-3 pb-3">
      {groups().map((facts, index) => (
        <div key={index} className="not-first:border-t not-first:pt-3">
          <Facts facts={facts} />
        </div>
      ))}
    </div>
  );
}
