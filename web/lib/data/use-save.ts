import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import type { OptimisticLocalStore } from "convex/browser";
import { type FunctionArgs, type FunctionReference, type FunctionReturnType, getFunctionName } from "convex/server";
import { enteredWords } from "./entered-words";
import { addToOutbox } from "./outbox";
import { optimistic } from "./optimistic";
import { recordName } from "./record-name";
import { failureSentence, isRefusal, isUnstored } from "./readable-error";
import { baseOfDeletion, changeOf, hasWaited, sendEdit, type BaseValues, baseValuesOf } from "./send-edit";
import { type Failure, showFailure } from "./show-failure";

/** In place of a toast, for what has its own place for failures: a dialog comes back with what was typed and the reason. */
interface OwnFailure<Args> {
  onFailure: (sentence: string, args: Args) => void;
  advice?: string;
}

interface SaveOptions<Args> {
  /**
   * Shows the change in cached results until the live ones hold it. Copy what you change. `pendingId` is the id of a
   * new row until it has one of its own.
   */
  show?: (store: OptimisticLocalStore, args: Args, pendingId: string) => void;
  /**
   * For changes of a record: the record as the page shows it, or as the form was opened with. What others have changed
   * since stays. The function takes it as `seen`.
   */
  shown?: "seen" extends keyof Args ? (args: Args) => object | null | undefined : never;
  /** For deletions: a record that a colleague has changed meanwhile stays until its writer has been asked. */
  isDeletion?: "seen" extends keyof Args ? true : never;
  /** Offers "Retry". Names what a call changes ("TASK:title"): an old value is never sent after a newer one. */
  retry?: (args: Args) => string;
}

/** The newest change of each thing that offers a retry, while it is under way or has failed. */
const newest = new Map<string, object>();

type Options<Write extends FunctionReference<"mutation">> = SaveOptions<FunctionArgs<Write>> &
  (Failure | OwnFailure<FunctionArgs<Write>>);
type Outcome<Result> = { result: Result } | { error: unknown };

function useOutcome<Write extends FunctionReference<"mutation">>(
  write: Write,
  { show, shown, isDeletion, retry, ...failure }: Options<Write>,
  isOfField = false,
): (args: FunctionArgs<Write>, record?: object) => Promise<Outcome<FunctionReturnType<Write>>> {
  type Args = FunctionArgs<Write> & object;
  type Result = FunctionReturnType<Write>;
  const mutate = useMutation(write);
  const save = async (given: Args, base: BaseValues | undefined, record: object = {}): Promise<Outcome<Result>> => {
    // An object of its own: by it the cached results know which call is shown.
    const args: Args = { ...given };
    const change = retry ? retry(args) : isOfField ? changeOf(args) : undefined;
    const id = change === undefined ? undefined : `${getFunctionName(write)} ${change}`;
    if (id) {
      newest.set(id, args);
      toastManager.close(id);
    }
    // An edit with what was seen is kept by itself.
    const answered = base ? undefined : addToOutbox(write, args, "title" in failure ? failure.title : undefined);
    const isNewest = () => id !== undefined && newest.get(id) === args;
    try {
      const call = show ? mutate.withOptimisticUpdate(optimistic<Args>(show)) : mutate;
      const result = await sendEdit(call as (args: Args) => Promise<Result>, args, base);
      answered?.();
      if (isNewest()) newest.delete(id!);
      return { result };
    } catch (error) {
      answered?.(error);
      if ("onFailure" in failure) failure.onFailure(failureSentence(error, failure.advice), args);
      // What a newer value has replaced is nobody's loss: the newer one tells how it fares.
      else if (!id || isNewest()) {
        // A field keeps the text that the disk had no room for, and would pass for stored.
        const canRepeat = retry ? !isRefusal(error) : isUnstored(error);
        const repeat = id && canRepeat ? { id, run: () => void save(args, base, record) } : undefined;
        const late = base && hasWaited(base) ? { of: recordName(record) } : undefined;
        showFailure(failure, error, repeat, isOfField ? enteredWords(args, base?.fields) : undefined, late);
      }
      return { error };
    }
  };
  return (args, record = shown?.(args) ?? undefined) =>
    save(args, isDeletion ? baseOfDeletion() : baseValuesOf(record, args), record);
}

/**
 * Calls a mutation and tells the member when it fails. Gives the function's result, or undefined after a failure: it
 * never throws. A control that holds its own text gives what stood in it before, in place of `shown`.
 */
export function useSave<Write extends FunctionReference<"mutation">>(
  write: Write,
  options: Options<Write>,
): (args: FunctionArgs<Write>, record?: object) => Promise<FunctionReturnType<Write> | undefined> {
  const save = useOutcome(write, options);
  return async (args, record) => {
    const outcome = await save(args, record);
    return "result" in outcome ? outcome.result : undefined;
  };
}

/**
 * The same for the fields of a record. Promises whether a field may show what is stored: its text stays when it couldn't
 * be sent, not when a rule refused it.
 */
export function useSaveField<Write extends FunctionReference<"mutation">>(
  write: Write,
  options: Options<Write>,
): (args: FunctionArgs<Write>) => Promise<boolean> {
  const save = useOutcome(write, options, true);
  return async (args) => {
    const outcome = await save(args);
    return "result" in outcome || isRefusal(outcome.error);
  };
}
