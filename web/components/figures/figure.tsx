import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, type ComponentType, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { clamp, lerp } from "./engine/iso";
import { inject } from "./engine/styles";

/** What a figure draws into and listens to; it writes a caption of its state to `read`. */
export type FigureContext = { stage: HTMLElement; svg: SVGSVGElement; read: { textContent: string | null } };

export type FigureHandle = {
  /** How far the figure moves, in its own unit. */
  set: (reach: number) => void;
  destroy: () => void;
};

export type Mount = (context: FigureContext, reach: number) => FigureHandle;

type Definition = {
  name: string;
  id: string;
  label: string;
  mount: Mount;
  /** The figure's reach at the intensities 0, 0.5 and 1. */
  range: readonly [low: number, middle: number, high: number];
};

export type FigureProps = Omit<ComponentProps<"div">, "children"> & {
  /** How far the figure moves in response, from 0 to 1. */
  intensity?: number;
  /** "auto" follows the program's theme. */
  theme?: "auto" | "light" | "dark";
  /** Accessible name instead of the figure's own. */
  label?: string;
  /** Receives each new caption of the figure's state. */
  onRead?: (caption: string) => void;
};

const THEME = [
  "not-data-hairline-theme:[--hairline-plate:var(--background)]",
  "not-data-hairline-theme:[--hairline-hi:var(--foreground)]",
  "not-data-hairline-theme:[--hairline-edge:color-mix(in_oklab,var(--foreground)_40%,var(--background))]",
  "not-data-hairline-theme:[--hairline-mid:color-mix(in_oklab,var(--foreground)_25%,var(--background))]",
  "not-data-hairline-theme:[--hairline-lo:color-mix(in_oklab,var(--foreground)_14%,var(--background))]",
].join(" ");

function reachAt([low, middle, high]: Definition["range"], intensity: number): number {
  const amount = Number.isFinite(intensity) ? clamp(intensity, 0, 1) : 0.5;
  return amount <= 0.5 ? lerp(low, middle, amount * 2) : lerp(middle, high, (amount - 0.5) * 2);
}

/** Holds a figure's caption and passes on its changes. */
function captionSink(report: (caption: string) => void): FigureContext["read"] {
  let caption: string | null = null;
  return {
    get textContent() {
      return caption;
    },
    set textContent(value) {
      if (value === caption) return;
      caption = value;
      report(value ?? "");
    },
  };
}

/** Makes a component of a figure: an animated line drawing that answers the pointer. */
export function createHairlineFigure({
  name,
  id,
  label: ownLabel,
  mount,
  range,
}: Definition): ComponentType<FigureProps> {
  function Figure({ intensity = 0.5, theme = "auto", label, onRead, className, style, ref, ...rest }: FigureProps) {
    const host = useRef<HTMLDivElement>(null);
    const svg = useRef<SVGSVGElement>(null);
    const figure = useRef<FigureHandle>(undefined);
    const report = useRef(onRead);

    useImperativeHandle(ref, () => host.current as HTMLDivElement);
    useLayoutEffect(() => {
      report.current = onRead;
    }, [onRead]);
    useLayoutEffect(() => {
      const stage = host.current;
      if (!stage || !svg.current) return;
      const root = stage.getRootNode();
      inject(root instanceof ShadowRoot ? root : stage.ownerDocument);
      const read = captionSink((caption) => report.current?.(caption));
      const mounted = mount({ stage, svg: svg.current, read }, range[1]);
      figure.current = mounted;
      return () => {
        mounted.destroy();
        figure.current = undefined;
      };
    }, []);
    useLayoutEffect(() => {
      figure.current?.set(reachAt(range, intensity));
    }, [intensity]);

    return (
      <div
        {...rest}
        role={rest.role ?? "img"}
        aria-label={rest["aria-labelledby"] ? undefined : (label ?? rest["aria-label"] ?? ownLabel)}
        className={cn(THEME, className)}
        data-hairline={id}
        data-hairline-theme={theme === "auto" ? undefined : theme}
        ref={host}
        style={{ aspectRatio: "5 / 4", ...style }}
      >
        <svg ref={svg} aria-hidden="true" viewBox="0 0 400 320" />
      </div>
    );
  }
  Figure.displayName = name;
  return Figure;
}
