import { LOCALE } from "./locale";

/** Differs between two time zones whenever their clocks differ at some time of the year. */
const zoneNow = () => new Date(2026, 0).getTimezoneOffset() * 10_000 + new Date(2026, 6).getTimezoneOffset();

/**
 * Writes moments as the computer's own clock shows them. The engine's formats keep the time zone in which they were
 * made: after a flight from Ohio to Denver a member would still read Ohio's time.
 */
export function localFormat(options: Intl.DateTimeFormatOptions, locale = LOCALE) {
  let made: { zone: number; format: Intl.DateTimeFormat } | undefined;
  return {
    format: (moment: Date | number): string => {
      const zone = zoneNow();
      if (made?.zone !== zone) made = { zone, format: new Intl.DateTimeFormat(locale, options) };
      return made.format.format(moment);
    },
  };
}
