import type { ReactNode } from "react";
import { routeLocation } from "@/lib/navigation/location";
import { type Router, RouterContext } from "@/lib/navigation/router-context";
import { SearchParamsProvider } from "@/lib/navigation/search-params";
import { createDesktopRouter } from "../../src/renderer/router/router";

/** A real router without screens, standing at an address. */
export function openRouter(href: string) {
  const router = createDesktopRouter({
    pages: [],
    slots: { sidebar: [], inspector: [], crumbs: [] },
    prepareFrame: () => {},
  });
  const go = (to: string) => router.navigate(routeLocation(to, router.state().location));
  go(href);
  return { router, go };
}

export function WithRouter({ router, children }: { router: Router; children?: ReactNode }) {
  return (
    <RouterContext value={router}>
      <SearchParamsProvider>{children}</SearchParamsProvider>
    </RouterContext>
  );
}
