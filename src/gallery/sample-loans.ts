export type SampleLoan = {
  _id: string;
  loanNumber: string;
  borrower: string;
  stage: string;
  state: string;
  purpose: string;
  leadSource: string | undefined;
  officer: string;
  amount: number;
  rate: number;
  creditScore: number | undefined;
  closingAt: number | undefined;
  updatedAt: number;
};

const FIRST_NAMES = ["Dana", "Ravi", "Helen", "Marcus", "Priya", "Elena", "Owen", "Samuel", "Grace", "Theo", "Nadia"];
const LAST_NAMES = ["Whitfield", "Subramaniam", "Kowalczyk", "Bell", "Desai", "Vasquez-Moreno", "Mayfield", "Okonkwo"];
export const STAGES = ["Lead", "Application", "Processing", "Underwriting", "Closing", "Post-Closing"];
const STATES = ["OH", "OH", "MI", "KY", "IN", "PA"];
const PURPOSES = ["Purchase", "Purchase", "Rate & Term", "Cash Out"];
const LEAD_SOURCES = ["Referral", "Web Form", "Past Client", undefined, "Builder"];
export const OFFICERS = ["Marta Okafor", "Jonas Thiel", "Aisha Siddiqui", "Liam Brandt"];

const DAY = 86_400_000;
const TODAY = Date.UTC(2026, 2, 14, 15);

const pick = <Item>(items: readonly Item[], index: number): Item => items[index % items.length]!;

/** The same loans every time, as many as asked for. */
export const sampleLoans = (count: number): SampleLoan[] =>
  Array.from({ length: count }, (_, index) => {
    const spread = (index * 7919) % 10_007;
    return {
      _id: `loan-${index}`,
      loanNumber: `NL-${String(count - index).padStart(3, "0")}`,
      borrower: `${pick(FIRST_NAMES, index)} ${pick(LAST_NAMES, spread)}`,
      stage: pick(STAGES, spread >> 2),
      state: pick(STATES, spread >> 1),
      purpose: pick(PURPOSES, spread >> 3),
      leadSource: pick(LEAD_SOURCES, spread),
      officer: pick(OFFICERS, spread >> 4),
      amount: 85_000 + (spread % 1_300) * 500,
      rate: 5.5 + (spread % 17) / 8,
      creditScore: spread % 9 === 0 ? undefined : 612 + (spread % 220),
      closingAt: spread % 3 === 0 ? undefined : TODAY + (spread % 60) * DAY,
      updatedAt: TODAY - (spread % 400) * (DAY / 8),
    };
  });
