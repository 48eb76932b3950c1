import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isMainThread, parentPort, Worker } from "node:worker_threads";
import { decodeLoanFile } from "@velto/mismo/decode-file";
import { parseMismo34Loan } from "@velto/mismo/mismo-34-loan";
import { root } from "../e2e/root";

const sample = join(root, "packages/mismo/samples/purchase.xml");
const GOAL = 500;

/** A full application whose debts fill it up to 5 MB. */
function largeFile(): Uint8Array {
  const xml = readFileSync(sample, "utf8");
  const end = xml.indexOf("</LIABILITY>") + "</LIABILITY>".length;
  const debt = xml.slice(xml.indexOf('<LIABILITY SequenceNumber="1"'), end);
  const debts = Array.from({ length: Math.ceil((5_000_000 - xml.length) / debt.length) }, (_, index) =>
    debt.replace("LIABILITY_1", `DEBT_${index}`),
  );
  return Buffer.from(xml.slice(0, end) + debts.join("") + xml.slice(end));
}

function read(file: Uint8Array): number {
  const start = performance.now();
  parseMismo34Loan(decodeLoanFile(file));
  return performance.now() - start;
}

// The page reads each file in a worker of its own, where the code always runs for the first time.
if (!isMainThread) parentPort?.postMessage(read(largeFile()));

export async function run() {
  const times: number[] = [];
  for (let index = 0; index < 5; index++) {
    const [time] = (await once(new Worker(import.meta.filename), "message")) as [number];
    times.push(time);
  }
  const median = times.toSorted((a, b) => a - b)[2]!;
  return [
    { name: "a loan file of 5 MB", value: `${median.toFixed(0)} ms`, goal: `under ${GOAL} ms`, ok: median < GOAL },
  ];
}
