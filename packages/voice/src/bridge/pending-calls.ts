/** Keeps things by call id while the call's record is being created. */
export interface PendingCalls<Thing> {
  readonly get: (id: string) => Thing | undefined;
  readonly all: () => Thing[];
  readonly add: (id: string, thing: Thing) => void;
  /** Removes this thing only: a later one with the same id stays. */
  readonly remove: (id: string, thing: Thing) => void;
  readonly drop: (id: string) => void;
  readonly dropAll: () => void;
  /** Drops the things of calls that were live before and are gone now. */
  readonly compare: (calls: Readonly<Record<string, unknown>>) => void;
}

export function pendingCalls<Thing>(onDropped: (thing: Thing) => void): PendingCalls<Thing> {
  const waiting = new Map<string, { readonly thing: Thing; isSeen: boolean }>();
  const drop = (id: string) => {
    const entry = waiting.get(id);
    waiting.delete(id);
    if (entry) onDropped(entry.thing);
  };
  return {
    get: (id) => waiting.get(id)?.thing,
    all: () => [...waiting.values()].map(({ thing }) => thing),
    add: (id, thing) => void waiting.set(id, { thing, isSeen: false }),
    remove: (id, thing) => {
      if (waiting.get(id)?.thing === thing) waiting.delete(id);
    },
    drop,
    dropAll: () => {
      for (const id of [...waiting.keys()]) drop(id);
    },
    compare: (calls) => {
      for (const [id, entry] of [...waiting]) {
        if (id in calls) entry.isSeen = true;
        else if (entry.isSeen) drop(id);
      }
    },
  };
}
