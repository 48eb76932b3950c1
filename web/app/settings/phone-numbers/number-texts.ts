import { parseAnyPhone } from "@velto/utils/phone";

/** "(614) 555-0150"; what can't be read stays as it is. */
export const formatNumber = (number: string): string => parseAnyPhone(number)?.formatted ?? number;

/** What a member reads about a failure. */
export const numberErrorMessage = (error: unknown, fallback: string): string =>
  error instanceof Error && error.message ? error.message : fallback;
