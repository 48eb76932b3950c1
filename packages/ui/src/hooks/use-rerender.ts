import { useReducer } from "react";

/** A function that draws the component again, and how often it did. */
export function useRerender(): [rerender: () => void, count: number] {
  const [count, rerender] = useReducer((drawn: number) => drawn + 1, 0);
  return [rerender, count];
}
