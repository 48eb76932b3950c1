import { cloneElement, Fragment, isValidElement, type ReactElement, type ReactNode } from "react";
import { isPreloadable } from "@/lib/data/preloadable";
import { type Preload, PreloadBoundary, preloadQueries } from "@/lib/data/preloads";

const SLOTS = ["sidebar", "inspector", "crumbs"] as const;

/**
 * Draws ahead: replaces marked components by what they return and starts every read declared on the way, so that all
 * of a screen's queries leave together instead of one after another as its parts appear.
 */
export function collectPreloads(node: ReactNode): ReactNode {
  if (Array.isArray(node)) return node.map(collectPreloads);
  if (!isValidElement<Record<string, unknown>>(node)) return node;
  const { type, props, key } = node;
  if (isPreloadable(type)) {
    const output = collectPreloads(type(props));
    // The key tells one loan's page from the next one's; it must outlive the component that carried it.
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
  // Handed over one by one, the children of fixed places need no keys.
  if (Array.isArray(children)) return cloneElement(element, expanded, ...children.map(collectPreloads));
  return cloneElement(element, expanded, collectPreloads(children as ReactNode));
}
