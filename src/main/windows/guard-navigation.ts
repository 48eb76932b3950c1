import { isRendererUrl, type PageName } from "../roles";
import type { Off, Page, PageSource } from "../shell/port";

/** Keeps a window on its own page. `openLink` gets the addresses that it was to leave for. */
export function guardNavigation(page: Page, source: PageSource, name: PageName, openLink?: (url: string) => void): Off {
  return page.guard({
    allow: (url, topLevel) =>
      topLevel ? isRendererUrl(source, name, url) : url === "about:blank" || url === "about:srcdoc",
    refused: (url) => openLink?.(url),
  });
}
