import { useRef, useState } from "react";
import { failureSentence } from "@/lib/data/readable-error";

const ADVICE = "Try this action again. If it persists, reload the page.";

export type RunAction = (key: string, action: () => Promise<unknown>) => Promise<boolean>;

/** Runs one write at a time for each key: a second click does nothing. Says whether it succeeded. */
export function useActionRunner() {
  const [pendingAction, setPendingAction] = useState<string | null>(null);
  const [actionError, setActionError] = useState<string | null>(null);
  const running = useRef(new Set<string>());

  const runAction: RunAction = async (key, action) => {
    if (running.current.has(key)) return false;
    running.current.add(key);
    setPendingAction(key);
    setActionError(null);
    try {
      await action();
      return true;
    } catch (error) {
      setActionError(`${failureSentence(error, "")} ${ADVICE}`.trim());
      return false;
    } finally {
      running.current.delete(key);
      setPendingAction(null);
    }
  };
  return { pendingAction, actionError, runAction };
}
