import type { ReactNode } from "react";
import { AppCrumbsLayout } from "./crumbs/crumbs-pages";
import { MainLayout } from "./main-layout";
import { AppSidebarLayout } from "./sidebars/app-sidebar-layout";

/** The usual surroundings, for what stands at an address without a screen. */
export function PageFrame({ children }: { children?: ReactNode }) {
  return (
    <MainLayout sidebar={<AppSidebarLayout />} crumbs={<AppCrumbsLayout />}>
      {children}
    </MainLayout>
  );
}
