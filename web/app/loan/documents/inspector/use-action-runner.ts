import { useRef, useState } from "react";
import { failureSentence } from "@/lib/data/readable-error";

const ADVICE = "Try this action again. If it persists, reload the page.";

export type RunAction = (key: string, action: () => Promise<unknown>) => Promise<boolean>;

/**
 * Runs one write at a time for each key: a second click does nothing. Says whether it succeeded. What went wrong is told
 * beside the document that it was about.
 */
export function useActionRunner(activeEntryId: string | null) {
  const [pendingAction, setPendingAction] = useState<string | null>(null);
  const [failure, setFailure] = useState<{ entryId: string | null; sentence: string } | null>(null);
  const running = useRef(new Set<string>());

  const runAction: RunAction = async (key, action) => {
    if (running.current.has(key)) return false;
    running.current.add(key);
    setPendingAction(key);
    setFailure(null);
    try {
      await action();
      return true;
    } catch (error) {
      setFailure({ entryId: activeEntryId, sentence: `${failureSentence(error, "")} ${ADVICE}`.trim() });
      return false;
    } finally {
      running.current.delete(key);
      setPendingAction(null);
    }
  };
  const actionError = failure?.entryId === activeEntryId ? failure.sentence : null;
  return { pendingAction, actionError, runAction };
}
