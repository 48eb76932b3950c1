import { api } from "@velto/backend/convex/_generated/api";
import {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from "@velto/ui/components/breadcrumb";
import { LoanViewActions } from "./loan-view-actions";
import { useLoanViews } from "./use-loan-views";
import { useFastQuery } from "@/lib/data/queries";
import { getLoanListContext, getLoanViewsPath } from "@/app/pipeline/list/scope";
import { Link } from "@/lib/navigation/link";
import { useParams, usePathname } from "@/lib/navigation/router-context";

/** The way to a saved view, by its name instead of its id. */
export function LoanViewCrumbs() {
  const { viewId } = useParams();
  const { teamIdentifier, loanScope } = getLoanListContext(usePathname());
  const workspace = loanScope === "organization";
  const view = useLoanViews({ teamIdentifier, workspace }).find(({ _id }) => _id === viewId);
  const team = useFastQuery(api.teams.listForOrg, {}).find(({ identifier }) => identifier === teamIdentifier);
  const list = workspace
    ? "Workspace Loans"
    : teamIdentifier === undefined
      ? "My Loans"
      : `${team?.name ?? "Team"} Loans`;
  const listHref = getLoanViewsPath(teamIdentifier, workspace);
  return (
    <>
      <Breadcrumb>
        <BreadcrumbList>
          <BreadcrumbItem>
            <BreadcrumbLink render={<Link href={listHref} />}>{list}</BreadcrumbLink>
          </BreadcrumbItem>
          <BreadcrumbSeparator />
          <BreadcrumbItem>
            <BreadcrumbPage>{view?.name ?? "View"}</BreadcrumbPage>
          </BreadcrumbItem>
        </BreadcrumbList>
      </Breadcrumb>
      {view && <LoanViewActions view={view} listHref={listHref} />}
    </>
  );
}
