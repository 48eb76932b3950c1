import { countyOfZip } from "@velto/compliance/loan-limits/county-of-zip";
import { changeRows } from "./migration";

/** Homes without a county had no price until somebody chose one, and most of them have a ZIP code. */
export const fillCounties = changeRows("loanProperties", ({ county, state = "", zip = "" }) => {
  const known = county ? undefined : countyOfZip({ state, zip });
  return known ? { county: known } : null;
});
