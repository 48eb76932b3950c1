import { type ReactNode, Suspense } from "react";
import { type Level, readyScreen } from "@/lib/navigation/routes";
import { notFound } from "@/lib/navigation/signals";
import type { Offered } from "@velto/definitions/rights";
import { useRights } from "@/lib/rights/use-rights";

const gates = new Map<Offered, Level>();

/**
 * A level of routes for members with the right. The backend decides what such screens hold; others don't get to see them
 * at all.
 */
export function only(right: Offered): Level {
  const known = gates.get(right);
  if (known) return known;
  const Allowed = ({ children }: { children?: ReactNode }) => (useRights()[right] ? children : notFound());
  const Gate = ({ children }: { children?: ReactNode }) => (
    <Suspense>
      <Allowed>{children}</Allowed>
    </Suspense>
  );
  // One component for all routes: another one would draw the page anew on the way between two of them.
  const level = { component: readyScreen(Gate) };
  gates.set(right, level);
  return level;
}
