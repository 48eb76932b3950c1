import { parseAnyPhone } from "@velto/utils/phone";

/** "(614) 555-0150"; what can't be read stays as it is. */
export const formatNumber = (number: string): string => parseAnyPhone(number)?.formatted ?? number;
