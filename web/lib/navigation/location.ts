import { toastManager } from "@velto/ui/components/toast";
import { desktop } from "../desktop";

/** Values of a search: a text, or a list of texts for a repeated key. They are decoded already. */
export type SearchRecord = Readonly<Record<string, string | string[]>>;

export interface RouteLocation {
  pathname: string;
  search: SearchRecord;
  /** Without "#". */
  hash: string;
}

export function parseSearch(text: string): SearchRecord {
  const params = new URLSearchParams(text);
  const entries = [...new Set(params.keys())].map((key) => {
    const values = params.getAll(key);
    return [key, values.length > 1 ? values : values[0]!] as const;
  });
  return Object.fromEntries(entries);
}

export function writeSearch(search: Readonly<Record<string, unknown>>): string {
  const params = new URLSearchParams();
  for (const [key, value] of Object.entries(search)) {
    if (value === undefined) continue;
    for (const item of Array.isArray(value) ? value : [value]) params.append(key, String(item));
  }
  const text = params.toString();
  return text && `?${text}`;
}

export const locationHref = ({ pathname, search, hash }: RouteLocation): string =>
  pathname + writeSearch(search) + (hash && `#${hash}`);

/** Resolves a link as a browser does on a page of the web origin. */
export function routeLocation(href: string, current: RouteLocation): RouteLocation {
  const url = new URL(href, new URL(locationHref(current), desktop.config.webUrl));
  return { pathname: url.pathname, search: parseSearch(url.search), hash: url.hash.slice(1) };
}

/** Absolute links leave the program, also those to the web origin itself. */
export function isExternal(href: string): boolean {
  if (/^https?:\/\//.test(href)) return true;
  try {
    return new URL(href, desktop.config.webUrl).origin !== desktop.config.webUrl;
  } catch {
    return true;
  }
}

/** A text that isn't a valid address is returned unchanged. */
export const externalAddress = (href: string): string => URL.parse(href, desktop.config.webUrl)?.href ?? href;

/** Opens an address in the system browser. */
export async function openLink(href: string): Promise<void> {
  await desktop.openExternal(externalAddress(href));
}

/** Follows a link to an address outside the program. */
export function followLink(href: string): void {
  openLink(href).catch((error: unknown) => {
    const description = error instanceof Error ? error.message : undefined;
    toastManager.add({ type: "error", title: "Unable to Open Link", description });
  });
}
