import { createContext, useContext, useEffect, useEffectEvent, useState } from "react";

/** What a screen keeps for when the member comes back to it, by name. Each entry of the history has its own. */
export type Kept = Map<string, unknown>;

export const KeptContext = createContext<Kept | null>(null);

/** State that is restored when the member comes back to the screen. Without a name it starts anew each time. */
export function useKeptState<Value extends object>(name: string | undefined, initial: Value) {
  const kept = useContext(KeptContext);
  const [state, setState] = useState(() => (name && (kept?.get(name) as Value | undefined)) || initial);
  const keep = useEffectEvent((value: Value) => {
    if (name) kept?.set(name, value);
  });
  // Stored only when it changes: another component may have read more of the same list.
  useEffect(() => keep(state), [state]);
  return [state, setState] as const;
}
