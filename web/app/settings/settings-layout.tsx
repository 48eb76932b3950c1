import { type ReactNode, Suspense } from "react";
import { SlideTransition } from "@/components/layout/slide-transition";
import { preloadable } from "@/lib/data/preloadable";

/** The second level of every settings page. */
export const SettingsLayout = preloadable(function SettingsLayout({ children }: { children?: ReactNode }) {
  return (
    <SlideTransition>
      <Suspense>{children}</Suspense>
    </SlideTransition>
  );
});
