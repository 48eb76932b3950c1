import { useState } from "react";
import { useClock } from "./use-clock";

const MINUTE = 60_000;

const startOfToday = (): number => new Date().setHours(0, 0, 0, 0);

/** The midnight with which today began. Components that name days by it are drawn again after the next midnight. */
export function useToday(): number {
  const [today, setToday] = useState(startOfToday);
  useClock(() => setToday(startOfToday()), MINUTE);
  return today;
}
