import { normalize } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { Role } from "./channels";
import type { Message, Page, PageSource } from "./shell/port";

export type PageName = "index" | "sign-in" | "call" | "audio";

/** The pages that currently stand for a role. */
export interface LivePages {
  app?: Page | undefined;
  signIn?: Page | undefined;
  calls: readonly Page[];
  audio?: Page | undefined;
}

export function pageUrl(source: PageSource, page: PageName): string {
  return "origin" in source
    ? `${source.origin}${documentPath(page)}`
    : pathToFileURL(`${source.folder}${documentPath(page)}`).href;
}

const documentPath = (page: PageName) => `/${page}.html`;

/** Whether the address is this page of this program. Query and fragment don't matter. */
export function isRendererUrl(source: PageSource, page: PageName, address: string): boolean {
  const url = parse(address);
  if (!url) return false;
  if ("folder" in source) return filePath(url) === normalize(`${source.folder}${documentPath(page)}`);
  if (url.origin !== source.origin) return false;
  if (page !== "index") return url.pathname === documentPath(page);
  return (["sign-in", "call", "audio"] as const).every((other) => url.pathname !== documentPath(other));
}

function parse(address: string): URL | undefined {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
}

function filePath(url: URL): string | undefined {
  if (url.protocol !== "file:" || url.host !== "") return undefined;
  try {
    return normalize(fileURLToPath(url));
  } catch {
    return undefined;
  }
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
