import { type RefObject, useEffect, useRef } from "react";

/**
 * Tells a slow answer whether the part that asked for it is still on the screen, so that it never takes a member away
 * from another page.
 */
export function useIsMounted(): RefObject<boolean> {
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => void (isMounted.current = false);
  }, []);
  return isMounted;
}
