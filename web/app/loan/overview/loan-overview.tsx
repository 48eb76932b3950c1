import type { ReactNode } from "react";
import { SplitLayout, SplitLayoutContent } from "@/components/layout/split-layout";
import { preloadable } from "@/lib/data/preloadable";

interface LoanOverviewProps {
  identifier: ReactNode;
  name: ReactNode;
  created: ReactNode;
}

/** How the overview is laid out, loaded or not. */
export const LoanOverview = preloadable(function LoanOverview({ identifier, name, created }: LoanOverviewProps) {
  return (
    <SplitLayout>
      <SplitLayoutContent>
        <div className="text-sm text-muted-foreground">{identifier}</div>
        <div className="flex items-baseline justify-between gap-4">
          <h1 className="min-w-0 truncate text-lg font-semibold">{name}</h1>
          <p className="shrink-0 text-sm text-muted-foreground">Created {created}</p>
        </div>
      </SplitLayoutContent>
    </SplitLayout>
  );
});
