import { Empty, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { Item, ItemContent, ItemDescription, ItemGroup, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import type { ReactNode } from "react";
import { ViewLayers } from "@/components/figures/view-layers";
import { LoanViewIcon } from "@/app/pipeline/views/loan-view-icon";
import { Link } from "@/lib/navigation/link";
import { useLoanViews, usePendingLoanViews } from "@/app/pipeline/views/use-loan-views";
import type { SavedLoanView } from "@/app/pipeline/views/saved-views";
import { getLoanViewHref } from "@/app/pipeline/list/scope";

/** The organisation's saved views, those being saved first. */
export function WorkspaceViewsClient() {
  const views = useLoanViews({ workspace: true });
  const pending = usePendingLoanViews({ workspace: true }, views);
  if (views.length === 0 && pending.length === 0)
    return (
      <Empty>
        <EmptyHeader>
          <EmptyMedia>
            <ViewLayers aria-hidden="true" className="w-60 max-w-full" />
          </EmptyMedia>
          <EmptyTitle>No Workspace Views</EmptyTitle>
          <EmptyDescription>Save filters to reuse across your workspace’s loans.</EmptyDescription>
        </EmptyHeader>
      </Empty>
    );
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-2">
      <ItemGroup>
        {pending.map(({ key, row }) => (
          <Item key={key} size="sm" variant="row">
            <ViewRow view={row}>Saving</ViewRow>
          </Item>
        ))}
        {views.map((view) => (
          <Item
            key={view._id}
            size="sm"
            variant="row"
            render={<Link href={getLoanViewHref(view._id, undefined, true)} />}
          >
            <ViewRow view={view}>{view.description}</ViewRow>
          </Item>
        ))}
      </ItemGroup>
    </div>
  );
}

function ViewRow({ view, children }: { view: Pick<SavedLoanView, "icon" | "name">; children?: ReactNode }) {
  return (
    <>
      <ItemMedia variant="icon" className="w-7">
        <LoanViewIcon icon={view.icon} />
      </ItemMedia>
      <ItemContent>
        <ItemTitle>
          <span className="truncate">{view.name}</span>
        </ItemTitle>
        {children && <ItemDescription>{children}</ItemDescription>}
      </ItemContent>
    </>
  );
}
