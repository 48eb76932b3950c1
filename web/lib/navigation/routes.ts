import type { ComponentType, ReactNode } from "react";
import { preloadable } from "../data/preloadable";
import type { Preload } from "../data/preloads";
import type { SearchRecord } from "./location";
import type { RouteParams } from "./router-context";
import { redirect } from "./signals";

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
  /** Name of the search parameter that holds what the inspector beside the page shows. */
  selectionKey?: string;
}

/** What stands beside a screen, chosen by the same path. */
export interface SlotTables {
  sidebar: readonly Entry[];
  inspector: readonly Entry[];
  crumbs: readonly Entry[];
}

/** All that a feature adds to the workspace. */
export interface FeatureRoutes extends Partial<SlotTables> {
  pages: readonly Entry[];
  /** Reads that the frame or several screens need: they start with every route, so that they are there in time. */
  preloads?: readonly Preload[];
}

/** Names a component of a screen module: `screen(() => import("./calls-page"), "CallsPage")`. */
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

/** A component that is there from the beginning. */
export const readyScreen = (component: RouteComponent): Screen => ({ load: async () => component, loaded: component });

/** An address that only leads to another one. */
export const leadsTo = (target: (props: RouteProps) => string): Screen =>
  readyScreen(preloadable<RouteProps>((props) => redirect(target(props))));
