import type { FunctionComponent } from "react";

export interface Preloadable {
  desktopPreload: true;
}

/**
 * Marks a component that only arranges others. The router calls it as a plain function before anything is drawn, to
 * find the reads it declares: it must use no hook.
 */
export function preloadable<Props>(component: FunctionComponent<Props>): FunctionComponent<Props> & Preloadable {
  return Object.assign(component, { desktopPreload: true as const });
}

export const isPreloadable = (type: unknown): type is ((props: object) => React.ReactNode) & Preloadable =>
  typeof type === "function" && "desktopPreload" in type;
