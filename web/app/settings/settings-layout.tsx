import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { Crossfade } from "@/components/layout/crossfade";
import { preloadable } from "@/lib/data/preloadable";
import { usePathname } from "@/lib/navigation/router-context";

/** The layout around every settings page. */
export const SettingsLayout = preloadable(function SettingsLayout({ children }: { children?: ReactNode }) {
  return <SettingsScroller>{children}</SettingsScroller>;
});

/** The scroll area is kept from page to page, and each page begins at its top. */
function SettingsScroller({ children }: { children?: ReactNode }) {
  const viewport = useRef<HTMLDivElement>(null);
  const pathname = usePathname();
  useLayoutEffect(() => {
    // In braces: React would call a returned value as the clean-up.
    viewport.current?.scrollTo(0, 0);
  }, [pathname]);
  return (
    <AppScrollable viewportRef={viewport} className="px-5">
      <Crossfade name="settings-content" id={pathname}>
        {children}
      </Crossfade>
    </AppScrollable>
  );
}
