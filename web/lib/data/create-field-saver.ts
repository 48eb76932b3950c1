/** Stores changed fields of a record; fails when they are refused. */
export type SaveFields<Fields> = (changed: Partial<Fields>) => Promise<unknown>;

type Edit<Fields> = Partial<Fields>;

/** What of the edits no later change has replaced. */
const except = <Fields extends object>(edits: readonly Edit<Fields>[], later: Edit<Fields>): Edit<Fields>[] =>
  edits
    .map((edit) => Object.fromEntries(Object.entries(edit).filter(([field]) => !Object.hasOwn(later, field))))
    .filter((edit) => Object.keys(edit).length > 0) as Edit<Fields>[];

const merged = <Fields extends object>(edits: readonly Edit<Fields>[]) => Object.assign({}, ...edits) as Edit<Fields>;

function whenPageCloses(run: () => void): () => void {
  window.addEventListener("pagehide", run);
  return () => window.removeEventListener("pagehide", run);
}

/**
 * Saves the fields of one record: one request at a time, and what several fields change meanwhile leaves together with
 * the next one. A refused field takes no other one with it.
 */
export function createFieldSaver<Fields extends object>(
  onRefused: (error: unknown) => void,
  onLeaving = whenPageCloses,
) {
  let waiting: Edit<Fields>[] = [];
  let refused: Edit<Fields>[] = [];
  let save: SaveFields<Fields>;
  let saving: Promise<void> | undefined;

  const send = async (edits: Edit<Fields>[]): Promise<void> => {
    try {
      await save(merged(edits));
    } catch (error) {
      if (edits.length > 1) {
        for (const edit of edits) {
          const current = waiting.reduce(except, [edit]);
          if (current.length > 0) await send(current);
        }
        return;
      }
      refused = waiting.reduce(except, [...refused, ...edits]);
      onRefused(error);
    }
  };

  const run = async () => {
    const stay = onLeaving(() => {
      // Nobody will be there to send it after the present request. The backend takes them in this order.
      if (waiting.length > 0) void save(merged(waiting)).catch(() => {});
    });
    while (waiting.length > 0) {
      const edits = waiting;
      waiting = [];
      await send(edits);
    }
    stay();
    saving = undefined;
  };

  const change = async (changed: Edit<Fields>): Promise<boolean> => {
    waiting = [...except(waiting, changed), changed];
    refused = except(refused, changed);
    await (saving ??= run());
    return refused.every((edit) => Object.keys(changed).every((field) => !Object.hasOwn(edit, field)));
  };

  return {
    /**
     * The newest function saves all that waits: it knows the record as it is now. Tells once nothing waits any more whether
     * the newest text of these fields is stored.
     */
    change: (changed: Edit<Fields>, saveNow: SaveFields<Fields>): Promise<boolean> => {
      save = saveNow;
      return change({ ...changed });
    },
    /** Sends refused fields once more, unless they have been changed since. */
    retry: (): void => refused.forEach((edit) => void change(edit)),
    hasRefused: (): boolean => refused.length > 0,
  };
}
