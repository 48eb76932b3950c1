import { createElement, type ReactNode, Suspense } from "react";
import type { Entry, RouteProps, Screen, SlotTables } from "@/lib/navigation/routes";
import { matchEntry } from "./match";

const draw = (part: Screen, props: RouteProps & { key?: string }, children?: ReactNode): ReactNode =>
  createElement(part.loaded!, props, children);

/** An entry's page inside its layouts and loading views; all of its code must have been loaded. */
export function composeEntry({ path, component, layouts }: Entry, props: RouteProps): ReactNode {
  // New parameters create the page anew, while its layouts stay.
  let content = draw(component, { ...props, key: `${path}:${JSON.stringify(props.params)}` });
  for (const { component: layout, loading } of layouts.toReversed()) {
    if (loading) content = <Suspense fallback={draw(loading, props)}>{content}</Suspense>;
    if (layout) content = draw(layout, props, content);
  }
  return content;
}

/** The entries of the three slots that belong to a path. */
export function matchSlots(slots: SlotTables, pathname: string) {
  return {
    sidebar: matchEntry(slots.sidebar, pathname),
    inspector: matchEntry(slots.inspector, pathname),
    crumbs: matchEntry(slots.crumbs, pathname),
  };
}

export function routeContent(entry: Entry, props: RouteProps, slots: ReturnType<typeof matchSlots>): ReactNode {
  const slot = (match: ReturnType<typeof matchEntry<Entry>>) =>
    match && composeEntry(match.entry, { ...props, params: { ...props.params, ...match.params } });
  return composeEntry(entry, {
    ...props,
    sidebar: slot(slots.sidebar),
    inspector: slot(slots.inspector),
    crumbs: slot(slots.crumbs),
  });
}
