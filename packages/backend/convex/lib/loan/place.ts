import { countyOfZip } from "@velto/compliance/loan-limits/county-of-zip";
import { stateOfZip } from "@velto/definitions/zip-states";
import { normalizeZipCode } from "@velto/utils/zip-code";
import type { Doc } from "../../_generated/dataModel";

type Place = Pick<Doc<"loanProperties">, "state" | "zip" | "county">;

/** A home with the state and county that its ZIP code tells, unless they are known: without them a loan has no price. */
export function located<Home extends Place>(home: Home): Home {
  const zip = normalizeZipCode(home.zip);
  const state = home.state || (stateOfZip(zip) ?? "");
  return { ...home, zip, state, county: home.county || countyOfZip({ state, zip }) };
}
