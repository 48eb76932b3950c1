import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { titleWords } from "@velto/utils/title";
import { type FunctionReference, getFunctionName, makeFunctionReference } from "convex/server";
import { type Answered, convex, setOutbox } from "./backend-client";
import { enteredWords, SECRET } from "./entered-words";
import { cachedResult } from "./query-client";
import { changeOf, sendEdit, type BaseValues } from "./send-edit";
import { type Failure, showFailure } from "./show-failure";
import { isSessionEnded } from "./readable-error";
import { storedDrafts, storeDraft } from "./drafts";

// A change without an answer stands on the disk beside unsent texts: the program may end before the line is back.

interface OutboxEntry {
  /** The function's name. */
  write: string;
  args: Record<string, unknown> & { seen?: { fields: BaseValues["fields"] } };
  /** It has never left this page, so that nothing is done twice by sending it, whatever it does. */
  isUnsent: boolean;
  /** It held a number or password that no disk may show. */
  hasSecret: boolean;
  title?: string;
}

const SUBJECT = "change:";
/** Of this page, which sends them itself. Each can be written down anew. */
const own = new Map<string, (isUnsent: boolean) => void>();
let count = 0;

const isConnected = () => convex.connectionState().isWebSocketConnected;

/** Keeps a change until it is answered. Gives the way to say so, with the failure where it was one. */
export function addToOutbox(write: FunctionReference<"mutation">, args: object, title?: string): Answered {
  // An order is placed now or not at all.
  if ("placedAt" in args || !cachedResult(api.organizationMemberships.getSelf, {})) return () => {};
  let hasSecret = false;
  const kept = JSON.stringify(args, (name, value: unknown) => {
    if (!SECRET.test(name) || typeof value === "boolean") return value;
    hasSecret ||= Boolean(value);
    return undefined;
  });
  const change = { write: getFunctionName(write), args: JSON.parse(kept) as OutboxEntry["args"], hasSecret, title };
  // In the order in which they were made.
  count += 1;
  const { key, set } = storeDraft(`${SUBJECT}${Date.now()}.${String(count).padStart(6, "0")}`);
  // What the backend knows again by its request is done once, however often it is sent.
  const keep = (isUnsent: boolean) =>
    set({ ...change, isUnsent: isUnsent || "requestId" in args } satisfies OutboxEntry);
  own.set(key, keep);
  keep(!isConnected());
  return (failure) => {
    own.delete(key);
    // Nothing was done. The window goes with its session, and the next one sends the change.
    if (isSessionEnded(failure)) keep(true);
    else set(undefined);
  };
}

/** Edits that say what their writer saw can be sent twice. Of other changes only those are kept that a screen asks for. */
setOutbox((write, args) => ("seen" in args ? addToOutbox(write, args) : () => {}));

/** Sends what waited for the line when the program ended, as the late edits that they are. */
export function sendOutbox(): () => void {
  const late = storedDrafts(SUBJECT).flatMap(({ key, value, forget }) =>
    own.has(key) ? [] : [{ change: value as OutboxEntry, forget, field: fieldOf(value as OutboxEntry) }],
  );
  for (const [index, { change, forget, field }] of late.entries()) {
    const isTypedOn = late.slice(index + 1).some((later) => later.field === field);
    if (isTypedOn && change.args.seen) sendBefore(change, forget);
    else void sendLate(change, forget);
  }
  return convex.subscribeToConnectionState(({ isWebSocketConnected }) => {
    if (isWebSocketConnected) for (const keep of own.values()) keep(false);
  });
}

const fieldOf = ({ write, args }: OutboxEntry): string => `${write} ${changeOf({ ...args, seen: undefined })}`;

/**
 * A letter that others followed in its field. Some of them may have arrived: then this one is refused as late, and only of
 * the last one its writer wants to hear.
 */
function sendBefore({ write, args: { seen, ...change } }: OutboxEntry, forget: () => void): void {
  const edit = { ...change, seen: { fields: seen?.fields } };
  convex.mutation(makeFunctionReference<"mutation">(write), edit).catch(() => {});
  forget();
}

async function sendLate({ write, args, isUnsent, hasSecret, title }: OutboxEntry, forget: () => void): Promise<void> {
  const { seen, ...change } = args;
  const failure: Failure = { title: title ?? "Couldn't Save Earlier Change" };
  const words = enteredWords(change, seen?.fields);
  if (hasSecret)
    tell(
      "Enter It Again",
      "A number or password that you entered before Velto closed wasn't saved, and isn't kept here.",
    );
  if (!seen && (!isUnsent || hasSecret)) {
    forget();
    const entered = words && ` You entered ${words}.`;
    const place = titleWords(write.split(":")[0]!);
    tell(
      "Perhaps Not Saved",
      `Velto closed before it heard whether your last change of ${place} was saved. Look at it again.${entered}`,
    );
    return;
  }
  const mutation = makeFunctionReference<"mutation">(write);
  const answered = seen ? undefined : addToOutbox(mutation, change, title);
  const base = seen && { fields: seen.fields, at: 0, connection: -1 };
  const sending = sendEdit((late: object) => convex.mutation(mutation, late), change, base);
  // By now it is kept anew.
  forget();
  try {
    await sending;
    answered?.();
  } catch (error) {
    answered?.(error);
    showFailure(failure, error, undefined, words, { of: "" });
  }
}

function tell(title: string, description: string): void {
  toastManager.add({ id: `${title} ${description}`, type: "error", title, description, timeout: 0 });
}
