import type { ComponentType, ReactNode } from "react";
import type { SearchRecord } from "@/lib/navigation/location";
import type { RouteParams } from "@/lib/navigation/router-context";

/** What every page, layout, loading view and slot component of a route receives. */
export interface RouteProps {
  params: RouteParams;
  searchParams: SearchRecord;
  sidebar?: ReactNode;
  inspector?: ReactNode;
  crumbs?: ReactNode;
  /** Layouts only: the level below. */
  children?: ReactNode;
}

export type RouteComponent = ComponentType<RouteProps>;

/** A screen component whose code is fetched with the first route that needs it. */
export interface Screen {
  load: () => Promise<RouteComponent>;
  loaded?: RouteComponent;
}

export interface Level {
  component?: Screen;
  loading?: Screen;
}

export interface Entry {
  path: string;
  component: Screen;
  /** Outermost first. */
  layouts: readonly Level[];
}

/** Names a component of a screen module: `screen(() => import("@/app/calls/page"), "CallsPage")`. */
export function screen<Module, Name extends keyof Module & string>(load: () => Promise<Module>, name: Name): Screen {
  const entry: Screen = {
    load: async () => {
      const component = (await load())[name] as RouteComponent;
      entry.loaded = component;
      return component;
    },
  };
  return entry;
}

const screensOf = ({ component, layouts }: Entry): Screen[] => [
  component,
  ...layouts.flatMap((level) => [level.component, level.loading].filter((part) => part !== undefined)),
];

/** The code that is still to be fetched before the entries can be drawn; nothing when all of it is there. */
export function loadEntries(entries: readonly Entry[]): Promise<unknown> | undefined {
  const missing = entries.flatMap(screensOf).filter((part) => !part.loaded);
  return missing.length > 0 ? Promise.all(missing.map((part) => part.load())) : undefined;
}
