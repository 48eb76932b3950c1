import { useEffect, useEffectEvent } from "react";

/** Runs the latest callback again and again. It stops for good once that returns false. */
export function useInterval(callback: () => unknown, delay?: number | false | null): void {
  const run = useEffectEvent(callback);
  useEffect(() => {
    if (delay === undefined || delay === null || delay === false) return;
    const timer = setInterval(() => {
      if (run() === false) clearInterval(timer);
    }, delay);
    return () => clearInterval(timer);
  }, [delay]);
}
