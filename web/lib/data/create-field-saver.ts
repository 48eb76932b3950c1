/** Stores changed fields of a record; fails when they are refused. */
export type SaveFields<Fields> = (changed: Partial<Fields>) => Promise<unknown>;

type Edit<Fields> = Partial<Fields>;

/** What of the edits no later change has replaced. */
const except = <Fields extends object>(edits: readonly Edit<Fields>[], later: Edit<Fields>): Edit<Fields>[] =>
  edits
    .map((edit) => Object.fromEntries(Object.entries(edit).filter(([field]) => !Object.hasOwn(later, field))))
    .filter((edit) => Object.keys(edit).length > 0) as Edit<Fields>[];

/**
 * Saves the fields of one record: one request at a time, and what several fields change meanwhile leaves together with
 * the next one. A refused field takes no other one with it.
 */
export function createFieldSaver<Fields extends object>(onRefused: (error: unknown) => void) {
  let waiting: Edit<Fields>[] = [];
  let refused: Edit<Fields>[] = [];
  let save: SaveFields<Fields>;
  let isSaving = false;

  const send = async (edits: Edit<Fields>[]): Promise<void> => {
    try {
      await save(Object.assign({}, ...edits) as Edit<Fields>);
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
    isSaving = true;
    while (waiting.length > 0) {
      const edits = waiting;
      waiting = [];
      await send(edits);
    }
    isSaving = false;
  };

  const change = (changed: Edit<Fields>) => {
    waiting = [...except(waiting, changed), changed];
    refused = except(refused, changed);
    if (!isSaving) void run();
  };

  return {
    /** The newest function saves all that waits: it knows the record as it is now. */
    change: (changed: Edit<Fields>, saveNow: SaveFields<Fields>): void => {
      save = saveNow;
      change({ ...changed });
    },
    /** Sends refused fields once more, unless they have been changed since. */
    retry: (): void => refused.forEach(change),
    hasRefused: (): boolean => refused.length > 0,
  };
}
