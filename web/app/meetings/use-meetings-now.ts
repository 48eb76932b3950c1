import { useToday } from "@velto/ui/hooks/use-today";

/**
 * The time that separates upcoming from past meetings: when the member opened the page, or the start of a new day in a
 * window left open overnight.
 */
export const useMeetingsNow = (nowDate: number): number => Math.max(nowDate, useToday());
