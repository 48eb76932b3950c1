import { cloneElement, Fragment, isValidElement, type ReactElement, type ReactNode } from "react";
import { isPreloadable } from "@/lib/data/preloadable";
import { type Preload, PreloadBoundary, preloadQueries } from "@/lib/data/preloads";

const SLOTS = ["sidebar", "inspector", "crumbs"] as const;

/**
 * Renders marked components ahead of time and starts every read that they declare, so that all of a screen's queries
 * are sent together instead of one after another as its parts appear.
 */
export function collectPreloads(node: ReactNode): ReactNode {
  if (Array.isArray(node)) return node.map(collectPreloads);
  if (!isValidElement<Record<string, unknown>>(node)) return node;
  const { type, props, key } = node;
  if (isPreloadable(type)) {
    const output = collectPreloads(type(props));
    // The key distinguishes one loan's page from the next one's, so it has to be kept when its component is replaced.
    return key === null ? output : <Fragment key={key}>{output}</Fragment>;
  }
  if (type === PreloadBoundary) preloadQueries(props.preloads as readonly Preload[]);
  return expandProps(node);
}

function expandProps(element: ReactElement<Record<string, unknown>>): ReactNode {
  const expanded: Record<string, ReactNode> = {};
  for (const name of SLOTS) {
    const value = element.props[name];
    if (value !== undefined && typeof value !== "function") expanded[name] = collectPreloads(value as ReactNode);
  }
  const children = element.props["children"];
  if (children === undefined || typeof children === "function")
    return Object.keys(expanded).length > 0 ? cloneElement(element, expanded) : element;
  // Children that are passed one by one need no keys.
  if (Array.isArray(children)) return cloneElement(element, expanded, ...children.map(collectPreloads));
  return cloneElement(element, expanded, collectPreloads(children as ReactNode));
}
