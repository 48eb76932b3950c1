import { createHmac } from "node:crypto";
import { isIPv6 } from "node:net";
import type { Context } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import { sameText } from "./hand-off";

const WINDOW_MS = 5 * 60_000;
const MAX_KEYS = 10_000;
const LONGEST_EMAIL = 254;
const YEAR_S = 365 * 24 * 3600;

export const TOO_MANY_TRIES = "Too many tries. Wait five minutes, then try again.";

export interface Tries {
  /** False when there were too many. `client` is where a request comes from, or a computer that has signed in before. */
  take(email: string, client?: Client): boolean;
  succeeded(email: string, client?: Client): void;
}

interface Client {
  address: string;
  isKnown?: boolean;
}

/** Each home has a whole network of the newer addresses, known by its first half. */
function placeAt(address: string): string {
  const older = /^::ffff:([\d.]+)$/i.exec(address)?.[1];
  if (older || !isIPv6(address)) return older ?? address;
  const [start = [], end] = address.split("::").map((part) => part.split(":").filter(Boolean));
  const left = end ? Array<string>(8 - start.length - end.length).fill("0") : [];
  return [...start, ...left, ...(end ?? [])].slice(0, 4).join(":");
}

/**
 * Limits how often a password may be guessed: for one account from one place on the network, for one account from
 * everywhere, and from one place, where a whole office may sit. A try counts when it begins, so that many at once count
 * too. A member's known computer is never locked out by a stranger's guesses.
 */
export function createTries(now: () => number = Date.now): Tries {
  const places = counter(8, now);
  const accounts = counter(60, now);
  const clients = counter(60, now);
  const nameOf = (email: string) => email.slice(0, LONGEST_EMAIL);
  const placeOf = (email: string, client?: Client) =>
    [nameOf(email), client?.isKnown ? "known" : client && placeAt(client.address)].join(" ");
  return {
    take(email, client) {
      // A refused guess counts nowhere else: with made-up names a stranger could push an account's tries out of memory.
      if (client && !client.isKnown && !clients.take(placeAt(client.address))) return false;
      return places.take(placeOf(email, client)) && (client?.isKnown || accounts.take(nameOf(email)));
    },
    succeeded(email, client) {
      places.forget(placeOf(email, client));
      // Signing in to one's own account doesn't make up for guesses at others.
      if (client && !client.isKnown) clients.giveBack(placeAt(client.address));
    },
  };
}

const COOKIE = "velto_known";
const markOf = (email: string, secret: string) =>
  createHmac("sha256", secret).update(`known:${email}`).digest("base64url");

/** A browser remembers the last account that signed in there. */
export const isKnownComputer = (context: Context, email: string, secret: string): boolean =>
  sameText(getCookie(context, COOKIE) ?? "", markOf(email, secret));

export const rememberComputer = (context: Context, email: string, secret: string): void =>
  setCookie(context, COOKIE, markOf(email, secret), {
    httpOnly: true,
    sameSite: "Strict",
    path: "/desktop/sign-in",
    maxAge: YEAR_S,
  });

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
