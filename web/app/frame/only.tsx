import { type ReactNode, Suspense } from "react";
import { type Level, readyScreen } from "@/lib/navigation/routes";
import type { Offered } from "@velto/definitions/rights";
import { useRouter } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";
import { RouteError } from "./route-error";

const gates = new Map<Offered, Level>();

/**
 * A level of routes for members with the right. The backend decides what such screens hold; members without the right
 * don't see the screens at all.
 */
export function only(right: Offered): Level {
  const known = gates.get(right);
  if (known) return known;
  const Allowed = ({ children }: { children?: ReactNode }) => {
    const { refresh } = useRouter();
    // Rights are live: a member who is given this one sees the page without a reload.
    if (useRights()[right]) return children;
    return <RouteError isPage error={undefined} reset={() => void refresh()} />;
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
