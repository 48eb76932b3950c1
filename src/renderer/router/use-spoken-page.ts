import { announce } from "@velto/ui/lib/screen-reader/announce";
import { spokenText } from "@velto/ui/lib/screen-reader/spoken-text";
import { useEffect, useRef } from "react";

/** Texts by members and by the agent contain headings of their own, which aren't the page's name. */
const NO_NAMES = "[aria-hidden=true], [contenteditable], [data-streamdown]";

const shownTexts = (names: string): string[] =>
  [...document.querySelectorAll(names)]
    .filter((name) => !name.closest(NO_NAMES))
    .map(spokenText)
    .filter(Boolean);

/** Has screen readers say which page has opened, as a browser does: here the document stays the same. */
export function useSpokenPage(pathname: string): void {
  const spoken = useRef({ pathname, name: "", way: "" });
  useEffect(() => {
    if (pathname === spoken.current.pathname) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const say = () => {
      timer = undefined;
      const crumbs = shownTexts("main nav li");
      // The page's name is its heading, or else the last crumb.
      const name = shownTexts("main h1").at(-1) ?? crumbs.at(-1);
      if (!name) return;
      changes.disconnect();
      const way = crumbs.join(", ");
      const before = spoken.current;
      if (name !== before.name) announce(name);
      // Announced for the same page of another loan. A chat gets its address with the first message and stays the same
      // page.
      else if (way !== before.way) announce(way);
      spoken.current = { pathname, name, way };
    };
    const sayLater = () => (timer ??= setTimeout(say, 300));
    // A page whose data is still loading gets its heading a moment later.
    const changes = new MutationObserver(sayLater);
    changes.observe(document.body, { childList: true, characterData: true, subtree: true });
    sayLater();
    return () => {
      changes.disconnect();
      clearTimeout(timer);
    };
  }, [pathname]);
}
