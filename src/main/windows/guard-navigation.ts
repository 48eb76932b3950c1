import { isRendererUrl, type PageName } from "../roles";
import type { Off, Page, PageSource } from "../shell/port";

/** Keeps a window on its own page. Other addresses that the page tries to open go to `openLink`. */
export function guardNavigation(page: Page, source: PageSource, name: PageName, openLink?: (url: string) => void): Off {
  return page.guard({
    allow: (url, topLevel) =>
      topLevel ? isRendererUrl(source, name, url) : url === "about:blank" || url === "about:srcdoc",
    refused: (url) => openLink?.(url),
  });
}
