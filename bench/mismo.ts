import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { parseMismo34Loan } from "@velto/mismo/mismo-34-loan";

const sample = resolve(import.meta.dirname, "../../packages/mismo/samples/purchase.xml");
const GOAL = 500;

/** A full application whose debts fill it up to 5 MB. */
function largeFile(): string {
  const xml = readFileSync(sample, "utf8");
  const end = xml.indexOf("</LIABILITY>") + "</LIABILITY>".length;
  const debt = xml.slice(xml.indexOf('<LIABILITY SequenceNumber="1"'), end);
  const debts = Array.from({ length: Math.ceil((5_000_000 - xml.length) / debt.length) }, (_, index) =>
    debt.replace("LIABILITY_1", `DEBT_${index}`),
  );
  return xml.slice(0, end) + debts.join("") + xml.slice(end);
}

export async function run() {
  const xml = largeFile();
  const read = () => {
    const start = performance.now();
    parseMismo34Loan(xml);
    return performance.now() - start;
  };
  // The page reads each file in a worker of its own, where the program always runs for the first time.
  const first = read();
  const median = Array.from({ length: 11 }, read).toSorted((a, b) => a - b)[5]!;
  return [
    { name: "a loan file of 5 MB", value: `${first.toFixed(0)} ms`, goal: `under ${GOAL} ms`, ok: first < GOAL },
    { name: "the same file again and again", value: `${median.toFixed(0)} ms` },
  ];
}
