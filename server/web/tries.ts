const LIMIT = 8;
const WINDOW_MS = 5 * 60_000;
const MAX_KEYS = 10_000;

export type Tries = ReturnType<typeof createTries>;

/** Limits how often a password may be guessed. A try counts when it begins, so that many at once count too. */
export function createTries(now: () => number = Date.now) {
  const counts = new Map<string, { count: number; until: number }>();
  return {
    take(key: string): boolean {
      const entry = counts.get(key);
      if (entry && entry.until > now()) return ++entry.count <= LIMIT;
      counts.delete(key);
      for (const [old, { until }] of counts) {
        if (until > now() && counts.size < MAX_KEYS) break;
        counts.delete(old);
      }
      counts.set(key, { count: 1, until: now() + WINDOW_MS });
      return true;
    },
    succeeded(key: string): void {
      counts.delete(key);
    },
  };
}
