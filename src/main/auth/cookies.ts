import { DESKTOP_AUTH } from "../channels";
import type { Storage } from "../storage";
import { isRecord } from "../validation/record";

interface Cookie {
  value: string;
  /** Clock time in milliseconds; absent for a cookie that lasts as long as the session. */
  expires?: number;
}

const ITEM = `${DESKTOP_AUTH.storagePrefix}_cookies`;

export interface CookieJar {
  /** Empty when nobody is signed in. */
  header: () => string;
  /** Keeps the cookies of an answer, from its `set-cookie` headers. */
  keep: (headers: readonly string[]) => void;
  clear: () => void;
  /** Grows with each `clear`, so that a late answer to an earlier request can't bring the old session back. */
  era: () => number;
}

/** The web service's cookies, in the encrypted store. Their names are the service's own. */
export function makeCookieJar(storage: Storage): CookieJar {
  const read = () => {
    const stored = storage.getItem(ITEM);
    const now = Date.now();
    return Object.entries(isRecord(stored) ? (stored as Record<string, Cookie>) : {}).filter(
      ([, { expires }]) => expires === undefined || expires > now,
    );
  };
  let era = 0;
  return {
    header: () =>
      read()
        .map(([name, { value }]) => `${name}=${value}`)
        .join("; "),
    keep(headers) {
      if (headers.length === 0) return;
      const cookies = new Map(read());
      for (const { name, ...cookie } of headers.map(parseCookie)) {
        if (cookie.expires !== undefined && cookie.expires <= Date.now()) cookies.delete(name);
        else cookies.set(name, cookie);
      }
      storage.setItem(ITEM, cookies.size > 0 ? Object.fromEntries(cookies) : null);
    },
    clear() {
      era += 1;
      storage.setItem(ITEM, null);
    },
    era: () => era,
  };
}

function parseCookie(header: string): Cookie & { name: string } {
  const [pair = "", ...attributes] = header.split(";").map((part) => part.trim());
  const mark = pair.indexOf("=");
  const cookie: Cookie & { name: string } = { name: pair.slice(0, mark), value: pair.slice(mark + 1) };
  const expires = expiry(new Map(attributes.map(splitAttribute)));
  return expires === undefined ? cookie : { ...cookie, expires };
}

function splitAttribute(text: string): [string, string] {
  const [name = "", value = ""] = text.split(/=(.*)/s);
  return [name.toLowerCase(), value];
}

function expiry(attributes: Map<string, string>): number | undefined {
  const seconds = attributes.get("max-age");
  if (seconds !== undefined && /^-?\d+$/.test(seconds)) return Date.now() + Number(seconds) * 1000;
  const date = Date.parse(attributes.get("expires") ?? "");
  return Number.isNaN(date) ? undefined : date;
}
