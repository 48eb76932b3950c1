import type { Role } from "./channels";
import type { Message, Page, PageSource } from "./shell/port";

export type PageName = "index" | "sign-in" | "call" | "audio";

/** The pages that have a role at the moment. */
export interface LivePages {
  app?: Page | undefined;
  signIn?: Page | undefined;
  calls: readonly Page[];
  audio?: Page | undefined;
}

export const pageUrl = (source: PageSource, page: PageName): string => `${source.origin}${documentPath(page)}`;

const documentPath = (page: PageName) => `/${page}.html`;

/** Whether the address is this page of this program. Query and fragment don't matter. */
export function isRendererUrl(source: PageSource, page: PageName, address: string): boolean {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // Not `url.origin`: that is unknown for a scheme of the program's own.
  if (!url || `${url.protocol}//${url.host}` !== source.origin) return false;
  if (page !== "index") return url.pathname === documentPath(page);
  return (["sign-in", "call", "audio"] as const).every((other) => url.pathname !== documentPath(other));
}

/** Only the top-level document of one of our windows has a role, and only while it shows its own page. */
export function senderRole({ page, frame }: Message, live: LivePages, source: PageSource): Role | null {
  if (!frame?.main || page.gone()) return null;
  return roleAt(page, frame.url, live, source);
}

export function roleOfContents(page: Page | null, live: LivePages, source: PageSource): Role | null {
  if (!page || page.gone()) return null;
  return roleAt(page, page.url(), live, source);
}

function roleAt(page: Page, url: string, live: LivePages, source: PageSource): Role | null {
  const shows = (name: PageName) => isRendererUrl(source, name, url);
  if (page === live.app && shows("index")) return "app";
  if (page === live.signIn && shows("sign-in")) return "sign-in";
  if (live.calls.includes(page) && shows("call")) return "call";
  if (page === live.audio && shows("audio")) return "audio";
  return null;
}
