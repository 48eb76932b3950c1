import { zipCode5 } from "@velto/utils/zip-code";
import { resolveLoanLimitCounty } from "./counties";
import { ZIP_CODES } from "./zip-codes";

let counties: ReadonlyMap<string, string> | undefined;

/** FIPS codes by ZIP code. Most calls of the backend need none of the forty thousand. */
function readCounties(): ReadonlyMap<string, string> {
  const known = new Map<string, string>();
  for (const line of ZIP_CODES.trim().split("\n")) {
    const [fips = "", ...entries] = line.split(" ");
    let area = "";
    for (const entry of entries) {
      const [start = "", end = start.slice(-2)] = entry.split("-");
      area = start.slice(0, -2) || area;
      for (let code = Number(start.slice(-2)); code <= Number(end); code++)
        known.set(area + String(code).padStart(2, "0"), fips);
    }
  }
  return known;
}

/** The county of a home as the loan limits spell it. A code that lies in another state tells nothing. */
export function countyOfZip({ state, zip }: { state: string; zip: string }): string | undefined {
  counties ??= readCounties();
  const countyFips = counties.get(zipCode5(zip));
  return countyFips && resolveLoanLimitCounty({ state, countyFips })?.name;
}
