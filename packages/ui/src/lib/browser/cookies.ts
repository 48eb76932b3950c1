export type CookieOptions = {
  /** Lifetime in seconds. */
  maxAge: number;
  sameSite?: "lax" | "strict";
};

const storageKey = (name: string) => `cookie:${name}`;

function findEntry(name: string): string | undefined {
  const start = `${name}=`;
  return document.cookie
    .split("; ")
    .find((entry) => entry.startsWith(start))
    ?.slice(start.length);
}

function findStored(name: string): string | undefined {
  const [end, value] = localStorage.getItem(storageKey(name))?.split(" ") ?? [];
  return Number(end) > Date.now() ? value : undefined;
}

/** Remembers a text for the whole origin. The packaged pages are local files, whose cookies the browser drops. */
export function writeCookie(name: string, value: string, { maxAge, sameSite }: CookieOptions): void {
  const encoded = encodeURIComponent(value);
  document.cookie = `${name}=${encoded}; path=/; max-age=${maxAge}${sameSite ? `; samesite=${sameSite}` : ""}`;
  if (findEntry(name) === encoded) localStorage.removeItem(storageKey(name));
  else localStorage.setItem(storageKey(name), `${Date.now() + maxAge * 1000} ${encoded}`);
}

/** The remembered text; empty when there is none or it can't be read. */
export function readCookie(name: string): string {
  try {
    return decodeURIComponent(findEntry(name) ?? findStored(name) ?? "");
  } catch {
    return "";
  }
}
