import { Breadcrumb, BreadcrumbItem, BreadcrumbList, BreadcrumbPage } from "@velto/ui/components/breadcrumb";
import { type ReactNode, Suspense } from "react";
import { Crumbs } from "./crumbs";
import { CrumbsSkeleton } from "./crumbs-skeleton";
import { preloadable } from "@/lib/data/preloadable";

/** The trail of the path, and what the page adds to the bar. */
export const AppCrumbsLayout = preloadable(function AppCrumbsLayout({ children }: { children?: ReactNode }) {
  return (
    <>
      <Suspense fallback={<CrumbsSkeleton />}>
        <Crumbs />
      </Suspense>
      {children}
    </>
  );
});

const onlyCrumb = (name: string) =>
  preloadable(function OnlyCrumb() {
    return (
      <Breadcrumb>
        <BreadcrumbList>
          <BreadcrumbItem>
            <BreadcrumbPage>{name}</BreadcrumbPage>
          </BreadcrumbItem>
        </BreadcrumbList>
      </Breadcrumb>
    );
  });

export const CrumbsCallsPage = onlyCrumb("Calls");
export const CrumbsInboxPage = onlyCrumb("Inbox");
export const MeetingsCrumbsPage = onlyCrumb("Meetings");
export const CrumbsTasksPage = onlyCrumb("Tasks");
