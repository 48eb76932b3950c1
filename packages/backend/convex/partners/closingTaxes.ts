// What buyers usually pay to the state and county at a closing, for the stand-in that quotes fees.

interface Taxes {
  /** Percent of the price: the buyer's part only. */
  deed?: number;
  /** Percent of the loan. */
  mortgage?: number;
  /** Dollars for deed and mortgage; a refinance records the mortgage alone. */
  recording: number;
}

const USUAL: Taxes = { recording: 125 };

const STATES: Record<string, Taxes | undefined> = {
  al: { deed: 0.1, mortgage: 0.15, recording: 80 },
  ar: { deed: 0.165, recording: 90 },
  ca: { recording: 225 },
  co: { deed: 0.01, recording: 86 },
  ct: { recording: 210 },
  dc: { deed: 1.1, recording: 190 },
  de: { deed: 2, recording: 260 },
  fl: { mortgage: 0.55, recording: 210 },
  ga: { mortgage: 0.3, recording: 50 },
  il: { recording: 180 },
  me: { deed: 0.22, recording: 80 },
  md: { deed: 0.75, recording: 120 },
  ma: { recording: 360 },
  mn: { mortgage: 0.23, recording: 92 },
  nh: { deed: 0.75, recording: 130 },
  ny: { mortgage: 1.05, recording: 340 },
  oh: { recording: 170 },
  ok: { mortgage: 0.1, recording: 70 },
  or: { recording: 230 },
  pa: { deed: 1, recording: 240 },
  tn: { deed: 0.37, mortgage: 0.115, recording: 110 },
  tx: { recording: 140 },
  vt: { deed: 1.25, recording: 240 },
  va: { deed: 0.333, mortgage: 0.333, recording: 110 },
  wa: { recording: 610 },
};

const COUNTIES: Record<string, Partial<Taxes> | undefined> = {
  "md montgomery": { deed: 0.95 },
  "md baltimore city": { deed: 1.25 },
  "mn hennepin": { mortgage: 0.24 },
  "mn ramsey": { mortgage: 0.24 },
  "ny bronx": { mortgage: 1.8 },
  "ny kings": { mortgage: 1.8 },
  "ny new york": { mortgage: 1.8 },
  "ny queens": { mortgage: 1.8 },
  "ny richmond": { mortgage: 1.8 },
  "or washington": { deed: 0.05 },
  "pa philadelphia": { deed: 2.289 },
};

export const taxesIn = (state: string, county: string): Taxes => ({
  ...(STATES[state] ?? USUAL),
  ...COUNTIES[`${state} ${county.toLowerCase().replace(/ county$/, "")}`],
});
