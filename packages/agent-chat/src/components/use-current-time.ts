import { useInterval } from "@velto/ui/hooks/use-interval";
import { useState } from "react";

/** In milliseconds, each second anew while it is wanted. */
export function useCurrentTime(enabled: boolean): number {
  const [now, setNow] = useState(() => Date.now());
  useInterval(() => setNow(Date.now()), enabled ? 1000 : null);
  return now;
}
