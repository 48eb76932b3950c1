import type { CSSProperties } from "react";
import { cn } from "../lib/parts/cn";
import { watchActivity } from "../lib/browser/watch-activity";
import { getOrbDots, getOrbFamily, ORB_TASKS, type OrbVariant, STAGE } from "../lib/pictures/orb-geometry";

export type OrbProps = {
  /** Which of the 25 choreographies plays. */
  variant?: OrbVariant;
  /** Side of the glyph in pixels. */
  size?: number;
  /** Accessible name, or the text beside the glyph in the pill form. */
  label?: string;
  /** Shows the label beside the glyph in a capsule. */
  pill?: boolean;
  className?: string;
  style?: CSSProperties;
};

/** Out of sight, at the end of a long list, it would keep the whole window busy. */
const restUnseen = (orb: HTMLElement) =>
  watchActivity(orb, (isActive) => void orb.toggleAttribute("data-resting", !isActive));

/** The kit's activity indicator. */
export function Orb({ variant = "S1", size = 20, label, pill = false, className, style }: OrbProps) {
  const text = label ?? `${ORB_TASKS[variant]}…`;
  const naming = pill ? ({ "aria-hidden": true } as const) : ({ role: "img", "aria-label": text } as const);
  return (
    <span
      ref={restUnseen}
      data-slot="orb"
      data-pill={pill ? "" : undefined}
      className={cn("orb", className)}
      style={style}
    >
      <span
        {...naming}
        className="orb-glyph"
        style={{ width: size, height: size, "--orb-k": size / STAGE } as CSSProperties}
      >
        <span className="orb-stage" data-family={getOrbFamily(variant)} data-variant={variant}>
          {getOrbDots(variant).map((dot, index) => (
            <span
              key={index}
              className="orb-dot"
              data-mid={dot.mid ? "" : undefined}
              data-still={dot.still ? "" : undefined}
              data-dot={dot.name}
              style={dot.style}
            />
          ))}
        </span>
      </span>
      {pill && <span className="orb-text">{text}</span>}
    </span>
  );
}
