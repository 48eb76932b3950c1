import { useToday } from "@velto/ui/hooks/use-today";

/** The time that parts upcoming from past meetings: that of the visit, and in a window left open overnight the new day. */
export const useMeetingsNow = (nowDate: number): number => Math.max(nowDate, useToday());
