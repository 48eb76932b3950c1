import { announce } from "@velto/ui/lib/screen-reader/announce";
import { useEffect, useRef } from "react";

/** Has screen readers say that something new has come, where others see a badge count up. */
export function useSpokenCount(name: string, unread: number | undefined): void {
  const known = useRef(unread);
  useEffect(() => {
    if (unread !== undefined && known.current !== undefined && unread > known.current) {
      announce(`${name}, ${unread} unread`);
    }
    known.current = unread;
  }, [name, unread]);
}
