"use no memo";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";

export const MainLayout = preloadable(function MainLayout({ children }: { children?: ReactNode }) {
  return <main className="bg-background flex-1 overflow-auto rounded-xl">{children}</main>;
});
