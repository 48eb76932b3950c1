import { useState } from "react";

/**
 * Asks what became of an order whose answer was lost. The agency is asked in the background: it has failed when the
 * order is uncertain again afterwards.
 */
export function useRetrieval(ask: () => Promise<unknown>, isUncertain: boolean) {
  const [state, setState] = useState<{ phase: "idle" | "running" | "asked" } | { phase: "refused"; error: unknown }>({
    phase: "idle",
  });
  const start = async () => {
    setState({ phase: "running" });
    try {
      await ask();
      setState({ phase: "asked" });
    } catch (error) {
      setState({ phase: "refused", error });
    }
  };
  return {
    start,
    /** Something else is asked for now: nothing is said of the last try. */
    forget: () => setState({ phase: "idle" }),
    isRunning: state.phase === "running",
    hasFailed: state.phase === "refused" || (state.phase === "asked" && isUncertain),
    error: "error" in state ? state.error : undefined,
  };
}
