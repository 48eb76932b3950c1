"use no memo";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";

/** The frame around every screen. */
export const AppLayout = preloadable(function AppLayout({ children }: { children?: ReactNode }) {
  return <div className="bg-shell flex h-dvh p-2">{children}</div>;
});
