import type { PushKeys } from "@velto/notifications/open-push-message";

export interface StoredSubscription extends PushKeys {
  /** The last part of this program's address at the push service. */
  key: string;
  applicationServerKey: Uint8Array<ArrayBuffer>;
}

// The engine's own database is the only store where the private key can be used but never read.
const STORE = "subscription";
const listeners = new Set<() => void>();

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open("velto-push", 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE);
  return settled(request);
}

function settled<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error("This program's notifications can't be stored."));
  });
}

export async function readSubscription(): Promise<StoredSubscription | undefined> {
  const database = await open();
  try {
    return (await settled(database.transaction(STORE).objectStore(STORE).get(STORE))) as StoredSubscription | undefined;
  } finally {
    database.close();
  }
}

export async function writeSubscription(subscription: StoredSubscription | undefined): Promise<void> {
  const database = await open();
  try {
    const store = database.transaction(STORE, "readwrite").objectStore(STORE);
    if (subscription) await settled(store.put(subscription, STORE));
    else await settled(store.delete(STORE));
  } finally {
    database.close();
  }
  for (const listener of listeners) listener();
}

export function onSubscriptionChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
