import { stateOfZip } from "@velto/definitions/zip-states";
import { useRef } from "react";

/** Gives the state for a typed ZIP code. One that came with an earlier code follows its correction; a chosen one stays. */
export function useStateOfZip() {
  const came = useRef<string>(undefined);
  return (zip: string, state: string): string => {
    const next = stateOfZip(zip);
    if (!next || (state && state !== came.current)) return state;
    came.current = next;
    return next;
  };
}
