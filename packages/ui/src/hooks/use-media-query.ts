import { useCallback, useSyncExternalStore } from "react";

/** Window widths that change what is shown, in pixels. The style sheet's own steps are separate. */
export const BREAKPOINTS = { sm: 640, md: 800, lg: 1024, xl: 1280, "2xl": 1536, "3xl": 1600, "4xl": 2000 } as const;

export type Breakpoint = keyof typeof BREAKPOINTS;

export type MediaQuery =
  | (string & {})
  | { min?: Breakpoint | number; max?: Breakpoint | number; pointer?: "coarse" | "fine" };

const isBreakpoint = (name: string): name is Breakpoint => Object.hasOwn(BREAKPOINTS, name);

const widthOf = (width: Breakpoint | number) => (typeof width === "number" ? width : BREAKPOINTS[width]);
const atLeast = (width: Breakpoint | number) => `(min-width: ${widthOf(width)}px)`;
const below = (width: Breakpoint | number) => `(max-width: ${widthOf(width) - 1}px)`;

/** Turns a shorthand such as "md", "sm:max-lg" or `{ max: 500 }` into a media query. */
export function parseQuery(query: MediaQuery): string {
  if (typeof query === "object") {
    const { min, max, pointer } = query;
    const tests = [
      min !== undefined && atLeast(min),
      max !== undefined && below(max),
      pointer && `(pointer: ${pointer})`,
    ].filter(Boolean);
    return tests.join(" and ") || "(min-width: 0px)";
  }
  if (query.startsWith("(")) return query;
  const tests = query.split(":").flatMap((piece) => {
    if (isBreakpoint(piece)) return [atLeast(piece)];
    const name = piece.startsWith("max-") ? piece.slice(4) : "";
    return isBreakpoint(name) ? [below(name)] : [];
  });
  return tests.join(" and ") || query;
}

/** Whether the window matches now. */
export function useMediaQuery(query: MediaQuery): boolean {
  const text = parseQuery(query);
  const subscribe = useCallback(
    (notify: () => void) => {
      const list = matchMedia(text);
      list.addEventListener("change", notify);
      return () => list.removeEventListener("change", notify);
    },
    [text],
  );
  return useSyncExternalStore(
    subscribe,
    () => matchMedia(text).matches,
    () => false,
  );
}
