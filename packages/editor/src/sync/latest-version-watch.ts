/** A version; null for a document that isn't stored yet; undefined while nothing is known or nobody is signed in. */
type LatestVersion = number | null | undefined;

export interface LatestVersionWatch {
  read: () => LatestVersion;
  subscribe: (listener: () => void) => () => void;
  set: (version: LatestVersion) => void;
}

/** The server's version as the live query last told it, for editors, which live outside of rendering. */
export function createLatestVersionWatch(): LatestVersionWatch {
  const listeners = new Set<() => void>();
  let latest: LatestVersion;
  return {
    read: () => latest,
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    set(version) {
      latest = version;
      for (const listener of listeners) listener();
    },
  };
}
