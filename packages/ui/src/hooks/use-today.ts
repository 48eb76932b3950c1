import { useState } from "react";
import { useClock } from "./use-clock";

const MINUTE = 60_000;

const startOfToday = (): number => new Date().setHours(0, 0, 0, 0);

/** The midnight with which today began. Whoever names days by it is drawn again when the next one has begun. */
export function useToday(): number {
  const [today, setToday] = useState(startOfToday);
  useClock(() => setToday(startOfToday()), MINUTE);
  return today;
}
