import { NavTabsTab } from "@velto/ui/components/nav-tabs";
import { Skeleton } from "@velto/ui/components/skeleton";
import { TabsTab } from "@velto/ui/components/tabs";
import { useLoanViews, usePendingLoanViews } from "./use-loan-views";
import { getLoanViewHref, type LoanListScope } from "@/app/pipeline/list/scope";
import { LoanViewIcon } from "./loan-view-icon";

const TILE = "-ms-1 size-5 rounded text-xs [&_svg]:size-3.5";

const Divider = () => <span aria-hidden="true" className="mx-1 h-4 w-px shrink-0 bg-border" />;

/** The saved views of a list, after its own tabs. */
export function SavedLoanViewTabs({ teamIdentifier, workspace }: LoanListScope) {
  const views = useLoanViews({ teamIdentifier, workspace });
  const pending = usePendingLoanViews({ teamIdentifier, workspace }, views);
  if (views.length === 0 && pending.length === 0) return null;
  return (
    <>
      <Divider />
      {pending.map(({ key, row }) => (
        <TabsTab key={key} value={`pending:${key}`} disabled>
          <LoanViewIcon icon={row.icon} className={TILE} />
          <span className="max-w-40 truncate">{row.name}</span>
          <span className="text-muted-foreground">Saving</span>
        </TabsTab>
      ))}
      {views.map(({ _id, name, icon }) => (
        <NavTabsTab key={_id} href={getLoanViewHref(_id, teamIdentifier, workspace)} title={name}>
          <LoanViewIcon icon={icon} className={TILE} />
          <span className="max-w-40 truncate">{name}</span>
        </NavTabsTab>
      ))}
    </>
  );
}

export function SavedLoanViewTabsSkeleton() {
  return (
    <>
      <Divider />
      <Skeleton className="px-2">
        <span className="h-5 w-20" />
      </Skeleton>
    </>
  );
}
