import { LOCALE } from "@velto/utils/locale";
import type { api } from "@velto/backend/convex/_generated/api";
import { ScrollArea } from "@velto/ui/components/fade-scroll-area";
import { NavTabs, NavTabsRouter, NavTabsTab } from "@velto/ui/components/nav-tabs";
import { Skeleton } from "@velto/ui/components/skeleton";
import { cn } from "@velto/ui/lib/parts/cn";
import type { FunctionReturnType } from "convex/server";
import { useQueryState } from "nuqs";
import { Suspense } from "react";
import { useLoanListNow } from "./use-loan-list-now";
import { useLoanViewCounts } from "@/app/pipeline/views/use-loan-view-counts";
import { getLoanViewsPath, type LoanListScope } from "./scope";
import { loanFiltersParser, serializeMyLoansSearchParams } from "./search-params";
import { Link } from "@/lib/navigation/link";
import { usePathname } from "@/lib/navigation/router-context";
import { SavedLoanViewTabs, SavedLoanViewTabsSkeleton } from "@/app/pipeline/views/saved-loan-view-tabs";

type Counted = keyof FunctionReturnType<typeof api.loans.counts>;

export const MY_LOANS_ROUTES = [
  { href: "/my-loans", label: "All", view: "all" },
  { href: "/my-loans/opportunities", label: "Opportunities", view: "qualified" },
  { href: "/my-loans/in-process", label: "In-Process", view: "inProcess" },
  { href: "/my-loans/closed", label: "Closed", view: "closed" },
] as const satisfies { href: string; label: string; view: Counted }[];

export const TEAM_LOANS_ROUTES = [
  { path: "", label: "All", view: "all" },
  { path: "/opportunities", label: "Opportunities", view: "qualified" },
  { path: "/in-process", label: "In-Process", view: "inProcess" },
  { path: "/closed", label: "Closed", view: "closed" },
] as const satisfies { path: string; label: string; view: Counted }[];

/** Tabs of the member's own loans. */
export function MyLoansNav() {
  return <LoanTabs label="My Loans" routes={MY_LOANS_ROUTES} />;
}

/** Tabs of a team's loans, or of everybody's. */
export function TeamLoansNav({ teamIdentifier, workspace = false }: LoanListScope) {
  const base = getLoanViewsPath(teamIdentifier, workspace);
  const routes = TEAM_LOANS_ROUTES.map(({ path, ...route }) => ({ ...route, href: base + path }));
  return <LoanTabs label={workspace ? "Workspace Loans" : "Team Loans"} {...{ routes, teamIdentifier, workspace }} />;
}

interface LoanTabsProps extends LoanListScope {
  label: string;
  routes: readonly { href: string; label: string; view: Counted }[];
}

function LoanTabs({ label, routes, ...scope }: LoanTabsProps) {
  const path = usePathname();
  const [filters] = useQueryState("filters", loanFiltersParser);
  const nowTimestamp = useLoanListNow("closed");
  return (
    <NavTabsRouter value={{ path, Link }}>
      <ScrollArea scrollFade className="h-auto min-w-0 flex-1 **:data-[slot=scroll-area-scrollbar]:hidden">
        <NavTabs aria-label={label}>
          {routes.map(({ href, label: name, view }) => (
            <NavTabsTab key={href} activeValue={href} href={href + serializeMyLoansSearchParams({ filters })}>
              {name}
              <LoanNavTabCount view={view} nowTimestamp={nowTimestamp} {...scope} />
            </NavTabsTab>
          ))}
          <Suspense fallback={<SavedLoanViewTabsSkeleton />}>
            <SavedLoanViewTabs {...scope} />
          </Suspense>
        </NavTabs>
      </ScrollArea>
    </NavTabsRouter>
  );
}

interface LoanNavTabCountProps extends LoanListScope {
  view: Counted;
  nowTimestamp?: number;
  className?: string;
}

export function LoanNavTabCount(props: LoanNavTabCountProps) {
  return (
    <Suspense
      fallback={
        <Skeleton>
          <span className="h-4 w-4" />
        </Skeleton>
      }
    >
      <LoanNavTabCountValue {...props} />
    </Suspense>
  );
}

function LoanNavTabCountValue({ view, className, ...read }: LoanNavTabCountProps) {
  const counts = useLoanViewCounts(read);
  if (!counts) return null;
  return (
    <span
      title="Total before additional filters"
      className={cn("font-normal text-muted-foreground tabular-nums dark:in-data-active:text-foreground/80", className)}
    >
      {counts[view].toLocaleString(LOCALE)}
    </span>
  );
}
