import { parseAnyPhone } from "@velto/utils/phone";

/** A name, or a number as people write it. */
export const contactLabel = (name: string): string => parseAnyPhone(name)?.formatted ?? name;
