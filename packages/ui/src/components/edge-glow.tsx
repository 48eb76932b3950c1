// The ring of a voice: microphone, call, participant. Work in progress elsewhere is `orb` or `thinking-orb`.
import { type CSSProperties, useEffect, useRef } from "react";
import { type LiveValue, useOrbLevel } from "../hooks/use-orb-level";
import { cn } from "../lib/parts/cn";
import type { OrbState } from "../lib/pictures/orb-energy";
import { prefersStillness } from "../lib/browser/prefers-stillness";
import { watchActivity } from "../lib/browser/watch-activity";
import "./edge-glow.css";

const ERROR_COLORS = ["#fb7185", "#f43f5e"] as const;
const GREEN = ["color-mix(in oklab, var(--color-app-green) 80%, white)", "var(--color-app-green)"] as const;

/** One round of a ring at rest, and how far its edge moves at a time: by more, the eye would see it. */
const ROUND_MS = 14_000;
const STEP_PX = 4;

/**
 * Turns a ring at rest in steps, and only while it can be seen: a running animation would redraw the window all the
 * time.
 */
function turnAtRest(ring: HTMLElement, size: number, speed: number, turned: { current: number }): () => void {
  const band = ring.querySelector<HTMLElement>(".edge-glow-band")!;
  const steps = (Math.PI * size) / STEP_PX;
  let isSeen = true;
  const stopWatching = watchActivity(ring, (isActive) => (isSeen = isActive));
  const timer = setInterval(
    () => {
      if (!isSeen || !document.hasFocus() || prefersStillness()) return;
      turned.current = (turned.current + 1 / steps) % 1;
      band.style.transform = `rotate(${turned.current}turn)`;
    },
    ROUND_MS / steps / speed,
  );
  return () => {
    clearInterval(timer);
    stopWatching();
  };
}

export interface EdgeGlowProps {
  state: OrbState;
  /** Accessible name. */
  label: string;
  /** Diameter in pixels. */
  size?: number;
  speed?: number;
  colors?: readonly [from: string, to: string];
  /** Loudness from 0 to 1, read in each frame. */
  level?: LiveValue | undefined;
  className?: string;
}

export function EdgeGlow({ state, label, size = 24, speed = 1, colors = GREEN, level, className }: EdgeGlowProps) {
  const ring = useRef<HTMLSpanElement>(null);
  useOrbLevel(ring, { state, level, speed });
  // Added to the angle at which the other motion rests, so that no change of state jumps.
  const turned = useRef(0);
  useEffect(() => {
    if (state === "idle" && speed > 0) return turnAtRest(ring.current!, size, speed, turned);
  }, [state, size, speed]);
  const [from, to] = state === "error" ? ERROR_COLORS : colors;
  return (
    <span
      ref={ring}
      role="img"
      aria-label={label}
      data-slot="edge-glow"
      data-state={state}
      className={cn("edge-glow", className)}
      style={
        {
          "--orb-size": `${size}px`,
          "--orb-speed": speed,
          "--orb-color-from": from,
          "--orb-color-to": to,
        } as CSSProperties
      }
    >
      <span className="edge-glow-aura" />
      <span className="edge-glow-band" />
      <span className="edge-glow-sweep" />
      <span className="edge-glow-chase" />
    </span>
  );
}
