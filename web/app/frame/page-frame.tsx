import type { ReactNode } from "react";
import { AppCrumbsLayout } from "./crumbs/crumbs-pages";
import { MainLayout } from "./main-layout";
import { AppSidebarLayout } from "./sidebars/app-sidebar-layout";

/** The usual surroundings, for addresses that have no screen of their own. */
export function PageFrame({ children }: { children?: ReactNode }) {
  return (
    <MainLayout sidebar={<AppSidebarLayout />} crumbs={<AppCrumbsLayout />}>
      {children}
    </MainLayout>
  );
}
