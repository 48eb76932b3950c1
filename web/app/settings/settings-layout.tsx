import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { Crossfade } from "@/components/layout/crossfade";
import { preloadable } from "@/lib/data/preloadable";
import { usePathname } from "@/lib/navigation/router-context";

/** The second level of every settings page. */
export const SettingsLayout = preloadable(function SettingsLayout({ children }: { children?: ReactNode }) {
  return <SettingsScroller>{children}</SettingsScroller>;
});

/** Stays from one page to the next, which begins at its top. */
function SettingsScroller({ children }: { children?: ReactNode }) {
  const viewport = useRef<HTMLDivElement>(null);
  const pathname = usePathname();
  useLayoutEffect(() => {
    // What scrolling gives back is no way to undo it.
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
