import { announce } from "@velto/ui/lib/announce";
import { useEffect, useRef } from "react";

const HIDDEN = "[aria-hidden=true]";

/** By its heading, or else by the last crumb. */
function pageName(): string | undefined {
  for (const names of ["main h1", "main nav [aria-current=page]"]) {
    const shown = [...document.querySelectorAll(names)].filter((name) => !name.closest(HIDDEN));
    const name = shown.at(-1)?.cloneNode(true) as Element | undefined;
    for (const picture of name?.querySelectorAll(HIDDEN) ?? []) picture.remove();
    if (name?.textContent.trim()) return name.textContent;
  }
  return undefined;
}

/** Has screen readers say which page has opened, as a browser does: here the document stays the same. */
export function useSpokenPage(pathname: string): void {
  const spoken = useRef({ pathname, name: "" });
  useEffect(() => {
    if (pathname === spoken.current.pathname) return undefined;
    // What is still read gets its heading a moment later.
    const timer = setInterval(() => {
      const name = pageName();
      if (!name) return;
      clearInterval(timer);
      // A chat gets an address of its own with its first message, and stays the same page.
      if (name !== spoken.current.name) announce(name);
      spoken.current = { pathname, name };
    }, 300);
    return () => clearInterval(timer);
  }, [pathname]);
}
