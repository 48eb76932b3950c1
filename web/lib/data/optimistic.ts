import type { OptimisticLocalStore } from "convex/browser";

/**
 * Every optimistic update goes through here. An updater that throws would keep its mutation from being sent and stop
 * all live results of the page. Updaters run again with each result, so a pending id made inside one would change each
 * time. Copy rows instead of changing them, and give each call an arguments object of its own.
 */
export function optimistic<Args extends object>(
  update: (store: OptimisticLocalStore, args: Args, pendingId: string) => void,
) {
  const ids = new WeakMap<Args, string>();
  return (store: OptimisticLocalStore, args: Args): void => {
    const id = ids.get(args) ?? newPendingId();
    ids.set(args, id);
    try {
      update(store, args, id);
    } catch (error) {
      console.error("Optimistic update failed", error);
    }
  };
}

export const newPendingId = (): string => `pending-${crypto.randomUUID()}`;

/** Such a row isn't stored yet: it has no link, and no query may ask for it. */
export const isPendingId = (id: string): boolean => id.startsWith("pending-");
