import { announce } from "@velto/ui/lib/screen-reader/announce";
import { useEffect, useRef } from "react";

/** Lets screen readers announce new entries, where others see the number on a badge grow. */
export function useSpokenCount(name: string, unread: number | undefined): void {
  const known = useRef(unread);
  useEffect(() => {
    if (unread !== undefined && known.current !== undefined && unread > known.current) {
      announce(`${name}, ${unread} unread`);
    }
    known.current = unread;
  }, [name, unread]);
}
