import { toastManager } from "@velto/ui/components/toast";
import { copyText } from "../copy-text";
import { failureSentence, isRefusal } from "./readable-error";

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

/** Notices whose button does something only in the organization in which they came. */
export const retries = new Set<string>();

export function forgetRetries(): void {
  for (const id of retries) toastManager.close(id);
  retries.clear();
}

/** More than that nobody likes to type again. */
const SHORT = 20;
/** The rest of a long text is only copied. */
const LONGEST = 300;

/** Some refusals come without a full stop. */
const closed = (sentence: string) => (/[.!?…]$/.test(sentence) ? sentence : `${sentence}.`);

/**
 * With a retry it stays until it is used or closed. `words` were entered into fields: what a rule refused of them stands
 * nowhere else, least of all when its record is gone. What had to wait for the line stays until it is read and says what it
 * is `of`: by then nobody looks.
 */
export function showFailure(
  { title, advice }: Failure,
  error: unknown,
  retry?: Retry,
  words = "",
  late?: { of: string },
): void {
  const sentence = failureSentence(error, advice);
  if (!retry) {
    const entered = isRefusal(error) ? words : "";
    const quoted = entered.length > LONGEST ? `${entered.slice(0, LONGEST)}…` : entered;
    toastManager.add({
      // What saves letter by letter fails letter by letter: one notice for the burst, with its last words.
      id: `${title} ${sentence}`,
      type: "error",
      title,
      description:
        (late?.of ? `${late.of}: ` : "") + (quoted ? `${closed(sentence)} You entered ${quoted}.` : sentence),
      ...(late && { timeout: 0 }),
      ...(entered.length > SHORT && {
        timeout: 0,
        actionProps: { children: "Copy Text", onClick: () => void copyText(entered) },
      }),
    });
    return;
  }
  const onClick = () => {
    toastManager.close(retry.id);
    retry.run();
  };
  const actionProps = { children: "Retry", onClick };
  retries.add(retry.id);
  toastManager.add({ id: retry.id, type: "error", title, description: sentence, timeout: 0, actionProps });
}
