import { AREA_CODES } from "./area-codes";
import type { StateCode } from "./us-states";

const EASTERN = ["America/New_York"] as const;
const CENTRAL = ["America/Chicago"] as const;
const MOUNTAIN = ["America/Denver"] as const;
const PACIFIC = ["America/Los_Angeles"] as const;
const EASTERN_AND_CENTRAL = [...EASTERN, ...CENTRAL] as const;
const CENTRAL_AND_MOUNTAIN = [...CENTRAL, ...MOUNTAIN] as const;
const MOUNTAIN_AND_PACIFIC = [...MOUNTAIN, ...PACIFIC] as const;

/** In which zones people of a state live, from east to west (49 CFR part 71, as of 2025). */
const STATE_TIME_ZONES: Record<StateCode, readonly string[]> = {
  al: CENTRAL,
  ak: ["America/Anchorage", "America/Adak"],
  az: ["America/Denver", "America/Phoenix"],
  ar: CENTRAL,
  ca: PACIFIC,
  co: MOUNTAIN,
  ct: EASTERN,
  de: EASTERN,
  dc: EASTERN,
  fl: EASTERN_AND_CENTRAL,
  ga: EASTERN,
  hi: ["Pacific/Honolulu"],
  id: MOUNTAIN_AND_PACIFIC,
  il: CENTRAL,
  in: EASTERN_AND_CENTRAL,
  ia: CENTRAL,
  ks: CENTRAL_AND_MOUNTAIN,
  ky: EASTERN_AND_CENTRAL,
  la: CENTRAL,
  me: EASTERN,
  md: EASTERN,
  ma: EASTERN,
  mi: EASTERN_AND_CENTRAL,
  mn: CENTRAL,
  ms: CENTRAL,
  mo: CENTRAL,
  mt: MOUNTAIN,
  ne: CENTRAL_AND_MOUNTAIN,
  nv: MOUNTAIN_AND_PACIFIC,
  nh: EASTERN,
  nj: EASTERN,
  nm: MOUNTAIN,
  ny: EASTERN,
  nc: EASTERN,
  nd: CENTRAL_AND_MOUNTAIN,
  oh: EASTERN,
  ok: CENTRAL,
  or: MOUNTAIN_AND_PACIFIC,
  pa: EASTERN,
  ri: EASTERN,
  sc: EASTERN,
  sd: CENTRAL_AND_MOUNTAIN,
  tn: EASTERN_AND_CENTRAL,
  tx: CENTRAL_AND_MOUNTAIN,
  ut: MOUNTAIN,
  vt: EASTERN,
  va: EASTERN,
  wa: PACIFIC,
  wv: EASTERN,
  wi: CENTRAL,
  wy: MOUNTAIN,
};

/** When it is day at both ends of the country, it is day for every borrower in between. */
const ANYWHERE = ["America/New_York", "Pacific/Honolulu"] as const;

/** Without a known state the borrower may live in any. */
export function timeZonesOf(state: string | undefined): readonly string[] {
  const code = state?.toLowerCase() ?? "";
  return Object.hasOwn(STATE_TIME_ZONES, code) ? STATE_TIME_ZONES[code as StateCode] : ANYWHERE;
}

const ZONES_OF_AREA = new Map(
  Object.entries(AREA_CODES).flatMap(([zones, codes]) => codes.split(" ").map((code) => [code, zones.split(" ")])),
);

/**
 * The time zones of the number's area code. Without a known area code its owner may live anywhere; an incomplete number
 * says nothing.
 */
export const timeZonesOfPhone = (phone = ""): readonly string[] =>
  phone.startsWith("+") ? (ZONES_OF_AREA.get(/^\+1(\d{3})/.exec(phone)?.[1] ?? "") ?? ANYWHERE) : [];

/** States with two zones in which most people live in the western one. */
const MOSTLY_WESTERN = new Set<string>(["az", "nv", "or", "tn"] satisfies StateCode[]);

/** The time zone that a company of this state most likely works in. */
export const mainTimeZoneOf = (state: string | undefined): string =>
  timeZonesOf(state).at(MOSTLY_WESTERN.has(state?.toLowerCase() ?? "") ? -1 : 0)!;
