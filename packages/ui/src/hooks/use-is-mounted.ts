import { type RefObject, useEffect, useRef } from "react";

/** Tells a slow answer whether what asked for it is still on the screen: nobody is taken away from elsewhere. */
export function useIsMounted(): RefObject<boolean> {
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => void (isMounted.current = false);
  }, []);
  return isMounted;
}
