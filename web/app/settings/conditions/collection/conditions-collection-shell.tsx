import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { NavTabs, NavTabsRouter, NavTabsTab } from "@velto/ui/components/nav-tabs";
import { type ReactNode, Suspense } from "react";
import { TopBarSecondary } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";
import { Link } from "@/lib/navigation/link";
import { usePathname } from "@/lib/navigation/router-context";
import { ConditionsCollectionSkeleton } from "./collection-loading";

export const CONDITIONS = "/settings/conditions";
export const CONDITION_LIBRARY = "/settings/conditions/velto-library";

function CollectionTabs() {
  const path = usePathname();
  return (
    <NavTabsRouter value={{ path, Link }}>
      <NavTabs aria-label="Condition collections">
        <NavTabsTab href={CONDITIONS}>Your Templates</NavTabsTab>
        <NavTabsTab href={CONDITION_LIBRARY}>Velto Library</NavTabsTab>
      </NavTabs>
    </NavTabsRouter>
  );
}

/** Two tabs: the company's own templates, and the library. */
export const ConditionsCollectionShell = preloadable<{ library?: boolean; children?: ReactNode }>(
  function ConditionsCollectionShell({ library = false, children }) {
    return (
      <>
        <TopBarSecondary>
          <CollectionTabs />
        </TopBarSecondary>
        <AppScrollable className="px-5">
          <div className="mx-auto flex w-full max-w-5xl flex-1 flex-col gap-5 py-6">
            <Suspense fallback={<ConditionsCollectionSkeleton library={library} />}>{children}</Suspense>
          </div>
        </AppScrollable>
      </>
    );
  },
);
