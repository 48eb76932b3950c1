import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, createElement, type FunctionComponent } from "react";
import { type Preloadable, preloadable } from "@/lib/data/preloadable";

type Tag = "div" | "span" | "p" | "h1";

/** A styled element without behaviour. The router finds the reads declared inside it. */
export function createSettingsPart<T extends Tag>(
  name: string,
  tag: T,
  classes: string,
  { slot, callerWins = false }: { slot?: string; callerWins?: boolean } = {},
): FunctionComponent<ComponentProps<T>> & Preloadable {
  const part = preloadable<ComponentProps<T>>(({ className, ...props }) =>
    createElement(tag, {
      "data-slot": slot,
      ...props,
      className: callerWins ? cn(classes, className) : cn(className, classes),
    }),
  );
  part.displayName = name;
  return part;
}
