const WINDOW_MS = 5 * 60_000;
const MAX_KEYS = 10_000;
const LONGEST_EMAIL = 254;

export const TOO_MANY_TRIES = "Too many tries. Wait five minutes, then try again.";

export interface Tries {
  /** False when there were too many. */
  take(email: string, client?: string): boolean;
  succeeded(email: string, client?: string): void;
}

/**
 * Limits how often a password may be guessed: for one account, and from one address on the network, where a whole office
 * may sit. A try counts when it begins, so that many at once count too.
 */
export function createTries(now: () => number = Date.now): Tries {
  const accounts = counter(8, now);
  const clients = counter(60, now);
  return {
    take(email, client) {
      // Whoever is refused counts nowhere else: with made-up names they could push an account's tries out of memory.
      const mayClient = client === undefined || clients.take(client);
      return mayClient && accounts.take(email.slice(0, LONGEST_EMAIL));
    },
    succeeded(email, client) {
      accounts.forget(email);
      // One account that one owns doesn't make up for guesses at others.
      if (client !== undefined) clients.giveBack(client);
    },
  };
}

function counter(limit: number, now: () => number) {
  const counts = new Map<string, { count: number; until: number }>();
  return {
    take(key: string): boolean {
      const entry = counts.get(key);
      if (entry && entry.until > now()) return ++entry.count <= limit;
      counts.delete(key);
      for (const [old, { until }] of counts) {
        if (until > now() && counts.size < MAX_KEYS) break;
        counts.delete(old);
      }
      counts.set(key, { count: 1, until: now() + WINDOW_MS });
      return true;
    },
    forget: (key: string) => void counts.delete(key),
    giveBack(key: string): void {
      const entry = counts.get(key);
      if (entry) entry.count -= 1;
    },
  };
}
