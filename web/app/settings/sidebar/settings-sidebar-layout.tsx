import type { ReactNode } from "react";
import { SlideTransition } from "@/components/layout/slide-transition";
import { preloadable } from "@/lib/data/preloadable";
import { SettingsSidebar } from "./settings-sidebar";

export const SettingsSidebarLayout = preloadable(function SettingsSidebarLayout({
  children,
}: {
  children?: ReactNode;
}) {
  return (
    <>
      <SlideTransition clip>
        <SettingsSidebar />
      </SlideTransition>
      {children}
    </>
  );
});
