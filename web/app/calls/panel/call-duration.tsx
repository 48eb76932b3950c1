import { useInterval } from "@velto/ui/hooks/use-interval";
import { cn } from "@velto/ui/lib/parts/cn";
import { useState } from "react";

/** Minutes go on beyond 59: a long call reads 125:00. */
export function formatDuration(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0")).join(":");
}

interface CallDurationProps {
  startedAt: number;
  className?: string;
}

/** The time since `startedAt`, second by second. */
export function CallDuration({ startedAt, className }: CallDurationProps) {
  const [now, setNow] = useState(Date.now);
  useInterval(() => setNow(Date.now()), 1000);
  return (
    <span className={cn("font-mono text-xs tabular-nums opacity-70", className)}>
      {formatDuration(now - startedAt)}
    </span>
  );
}
