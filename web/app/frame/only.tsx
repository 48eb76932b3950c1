import { type ReactNode, Suspense, useState } from "react";
import { type Level, readyScreen } from "@/lib/navigation/routes";
import type { Offered } from "@velto/definitions/rights";
import { useRights } from "@/lib/rights/use-rights";
import { NoPage } from "./route-error";

const gates = new Map<Offered, Level>();

/**
 * A level of routes for members with the right. The backend decides what such screens hold; others don't get to see them
 * at all.
 */
export function only(right: Offered): Level {
  const known = gates.get(right);
  if (known) return known;
  const Allowed = ({ children }: { children?: ReactNode }) => {
    const isAllowed = useRights()[right];
    const [wasAllowed, setWasAllowed] = useState(isAllowed);
    if (isAllowed && !wasAllowed) setWasAllowed(true);
    // Rights are live: the page is there by itself for whoever gets this one.
    if (isAllowed) return children;
    return wasAllowed ? (
      <NoPage role="alert" isPage text="You no longer have access to this page." />
    ) : (
      <NoPage role="alert" isPage text="Unable to load this page." advice="It isn't open to your role." />
    );
  };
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
