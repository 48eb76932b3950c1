import { lazy, Suspense } from "react";
import type { OrbVariant } from "../lib/pictures/orb-geometry";

const LazyOrb = lazy(async () => ({ default: (await import("./orb")).Orb }));

const VARIANTS = { composing: "M1", solving: "G3", working: "S3" } as const satisfies Record<string, OrbVariant>;

export type ThinkingOrbProps = { state: keyof typeof VARIANTS; size?: number };

/** What the agent is busy with; the row stands without it until it is loaded. */
export function ThinkingOrb({ state, size = 20 }: ThinkingOrbProps) {
  return (
    <Suspense fallback={null}>
      <LazyOrb variant={VARIANTS[state]} size={size} style={{ color: "inherit" }} />
    </Suspense>
  );
}
