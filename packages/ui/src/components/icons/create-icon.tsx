import {
  Children,
  cloneElement,
  type ComponentProps,
  createElement,
  isValidElement,
  type ReactElement,
  type ReactNode,
} from "react";

export type IconProps = ComponentProps<"svg">;

/** One glyph. It takes the colour of the text around it, and its size from a class or from the part that holds it. */
export interface Icon {
  (props: IconProps): ReactElement;
  displayName?: string;
  isGlyph?: true;
}

interface Traits {
  /** The accessible name, and the hint a resting pointer shows. */
  title?: string;
  /** 24 by 24 wherever no class gives a size; without it the drawing fills what its container allows. */
  sized?: boolean;
  /** A grid other than the usual 24 by 24. */
  viewBox?: string;
  /** Attributes of the drawing that a caller may replace; the others stay as they are. */
  open?: readonly ("data-slot" | "fill" | "viewBox")[];
}

const STROKE = {
  stroke: "currentColor",
  strokeWidth: 2,
  strokeLinecap: "round",
  strokeLinejoin: "round",
} as const;

const isGlyph = (part: ReactNode): part is ReactElement<IconProps> =>
  isValidElement(part) && typeof part.type === "function" && (part.type as Icon).isGlyph === true;

/** The content of a button: beside words its glyphs keep silent, "Start Dialer" instead of "Play icon Start Dialer". */
export function silenceGlyphs(children: ReactNode): ReactNode {
  const parts = Array.isArray(children) ? (children as ReactNode[]) : [children];
  const hasWords = parts.some((part) => part && part !== true && !isGlyph(part));
  if (!hasWords || !parts.some(isGlyph)) return children;
  return Children.map(children, (part) => (isGlyph(part) ? cloneElement(part, { "aria-hidden": true }) : part));
}

/** A stroked path. It has no fill of its own, so that a fill class on the icon turns the outline solid. */
export function line(d: string, more?: ComponentProps<"path">): ReactElement {
  return createElement("path", { d, ...STROKE, ...more });
}

/** A stroked circle. */
export function ring(cx: number, cy: number, r: number, more?: ComponentProps<"circle">): ReactElement {
  return createElement("circle", { cx, cy, r, ...STROKE, ...more });
}

/** A filled path; outlines inside others cut holes. */
export function solid(d: string, more?: ComponentProps<"path">): ReactElement {
  return createElement("path", { d, fill: "currentColor", fillRule: "evenodd", clipRule: "evenodd", ...more });
}

/** A filled circle. */
export function dot(cx: number, cy: number, r: number): ReactElement {
  return createElement("circle", { cx, cy, r, fill: "currentColor" });
}

/**
 * Makes a glyph from shapes on a 24-unit grid. Straight lines look sharpest at 16 pixels when they don't lie on a
 * multiple of 3 units: a stroke there spreads over two pixels.
 */
export function createIcon(name: string, traits: Traits, ...shapes: ReactElement[]): Icon {
  const { title, sized, viewBox = "0 0 24 24", open = [] } = traits;
  const frame = Object.entries({
    "data-slot": "icon",
    fill: "none",
    viewBox,
    xmlns: "http://www.w3.org/2000/svg",
    ...(sized && { width: 24, height: 24 }),
  });
  const isOpen = ([attribute]: [string, unknown]) => open.some((name) => name === attribute);
  const replaceable = Object.fromEntries(frame.filter(isOpen));
  const fixed = Object.fromEntries(frame.filter((entry) => !isOpen(entry)));
  const children = title ? [createElement("title", null, title), ...shapes] : shapes;
  const icon = (props: IconProps) => {
    // Without a name a screen reader would only say that there is a picture.
    const isNamed = title || props["aria-label"] || props["aria-labelledby"];
    const hidden = !isNamed && { "aria-hidden": true };
    return createElement("svg", { ...hidden, ...replaceable, ...props, ...fixed }, ...children);
  };
  icon.displayName = name;
  icon.isGlyph = true as const;
  return icon;
}
