import { Separator } from "@velto/ui/components/separator";
import type { ReactNode } from "react";
import { SplitLayout, SplitLayoutContent, SplitLayoutPanel } from "@/components/layout/split-layout";
import { preloadable } from "@/lib/data/preloadable";

interface LoanOverviewProps {
  identifier: ReactNode;
  name: ReactNode;
  created: ReactNode;
  notes: ReactNode;
  actions: ReactNode;
  activity: ReactNode;
  details: ReactNode;
  sequences: ReactNode;
}

/** How the overview is laid out, loaded or not. */
export const LoanOverview = preloadable(function LoanOverview({
  identifier,
  name,
  created,
  notes,
  actions,
  activity,
  details,
  sequences,
}: LoanOverviewProps) {
  return (
    <SplitLayout>
      <SplitLayoutContent>
        <div className="text-sm text-muted-foreground">{identifier}</div>
        <div className="flex flex-wrap items-baseline justify-between gap-x-4">
          {/* Its names are links, whose focus needs room where the text is cut. */}
          <h1 className="-m-1 max-w-[calc(100%+--spacing(2))] truncate p-1 text-lg font-semibold @max-sm/column:whitespace-normal">
            {name}
          </h1>
          <p className="shrink-0 text-sm text-muted-foreground">Created {created}</p>
        </div>
        <section aria-label="Loan notes" className="py-4">
          {notes}
        </section>
        {actions}
        <Separator className="my-5" />
        <h2 className="mb-4 text-base font-semibold">Activity</h2>
        {activity}
      </SplitLayoutContent>
      <SplitLayoutPanel>
        {details}
        {sequences}
      </SplitLayoutPanel>
    </SplitLayout>
  );
});
