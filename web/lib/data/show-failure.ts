import { toastManager } from "@velto/ui/components/toast";
import { failureSentence } from "./readable-error";

/** What a member is told when a change couldn't be saved. */
export interface Failure {
  /** Names what failed: "Couldn't Update Task". */
  title: string;
  /** What to do, where the backend gives no sentence of its own. */
  advice?: string;
}

interface Retry {
  /** Stands for what was to be changed: its newer failure takes the place of an older one. */
  id: string;
  run: () => void;
}

/** With a retry it stays until it is used or closed. */
export function showFailure({ title, advice }: Failure, error: unknown, retry?: Retry): void {
  const description = failureSentence(error, advice);
  // What saves letter by letter fails letter by letter: one notice for the burst.
  if (!retry) return void toastManager.add({ id: `${title} ${description}`, type: "error", title, description });
  const onClick = () => {
    toastManager.close(retry.id);
    retry.run();
  };
  const actionProps = { children: "Retry", onClick };
  toastManager.add({ id: retry.id, type: "error", title, description, timeout: 0, actionProps });
}
