import { parseLoanConditionText } from "@velto/pricing/margin-rules/condition-text/parse";

const SENTENCE =
  "add 25 bps when loan amount is between 200k and 1.5m and mortgage type is fha or va and property state is texas or new york and credit score is under 640 and occupancy is not second home";

/** The parser runs on each key in the margin-rule editor. */
export async function run() {
  const text = SENTENCE.padEnd(200, " ");
  for (let i = 0; i < 50; i++) parseLoanConditionText(text);
  const times = Array.from({ length: 200 }, () => {
    const start = performance.now();
    parseLoanConditionText(text);
    return performance.now() - start;
  }).toSorted((a, b) => a - b);
  const median = times[100]!;
  return [
    { name: "reading a rule of 200 characters", value: `${median.toFixed(2)} ms`, goal: "under 5 ms", ok: median < 5 },
  ];
}
