import { useEffect, useEffectEvent } from "react";
import { onWake } from "../lib/browser/on-wake";
import { useInterval } from "./use-interval";

/**
 * Runs the callback again and again, for what tells the time. Timers sleep with the machine: in the morning the page
 * would still show yesterday's "Today" until the next run.
 */
export function useClock(callback: () => void, delay?: number | false | null): void {
  useInterval(() => callback(), delay);
  const run = useEffectEvent(callback);
  const isRunning = typeof delay === "number";
  useEffect(() => (isRunning ? onWake(() => run()) : undefined), [isRunning]);
}
