import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { type ComponentProps, type ComponentType, createElement, type ReactElement } from "react";
import { cn } from "./cn";

type Tag = "div" | "span" | "p" | "a" | "ul" | "ol" | "li" | "nav" | "dl" | "dt" | "dd" | "h1" | "h2" | "h3";

/** A component's properties, with a class list that is plain text. */
export type Styled<Props> = Omit<Props, "className"> & {
  /** Merged with the part's own classes; unless said otherwise the caller's win. */
  className?: string;
};

/** The properties of a part drawn as `T`, or as what `render` gives. */
export type PartProps<T extends Tag> = Styled<useRender.ComponentProps<T>>;

/** A block with a look and a part name and no behaviour. */
export function createPart<T extends Tag>(
  name: string,
  tag: T,
  slot: string,
  classes: string,
  fixed?: { role: string },
): (props: PartProps<T>) => ReactElement {
  function Part({ render, className, ...props }: PartProps<T>) {
    return useRender({
      defaultTagName: tag,
      render: render as useRender.RenderProp,
      props: mergeProps<"div">(
        { ...fixed, className: cn(classes, className), ["data-slot" as string]: slot },
        props as ComponentProps<"div">,
      ),
    });
  }
  Part.displayName = name;
  return Part;
}

/** The kit's look and part name on a headless primitive, which keeps all its properties. */
export function dressPart<Props extends object>(
  name: string,
  Primitive: ComponentType<Props>,
  slot: string,
  classes = "",
): (props: Styled<Props>) => ReactElement {
  function Part({ className, ...props }: Styled<Props>) {
    const merged = { "data-slot": slot, ...props, className: cn(classes, className) || undefined };
    return createElement(Primitive, merged as unknown as Props);
  }
  Part.displayName = name;
  return Part as (props: Styled<Props>) => ReactElement;
}
