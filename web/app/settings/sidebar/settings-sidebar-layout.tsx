import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { SettingsSidebar } from "./settings-sidebar";

export const SettingsSidebarLayout = preloadable(function SettingsSidebarLayout({
  children,
}: {
  children?: ReactNode;
}) {
  return (
    <>
      <SettingsSidebar />
      {children}
    </>
  );
});
