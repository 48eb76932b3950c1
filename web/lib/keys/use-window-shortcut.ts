import { useEffect, useEffectEvent } from "react";

/**
 * Runs on a key anywhere in the window, text fields included, unless what has the focus took the key for itself.
 */
export function useWindowShortcut(matches: (event: KeyboardEvent) => boolean, run: () => void): void {
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || !matches(event)) return;
    event.preventDefault();
    run();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => handle(event);
    window.addEventListener("keydown", listen);
    return () => window.removeEventListener("keydown", listen);
  }, []);
}
