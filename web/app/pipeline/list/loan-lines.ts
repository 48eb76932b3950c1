import type { LoanGroup } from "./loan-groups";
import type { LoanRow } from "./row-data";

/** A group as the list shows it: its heading, then its loans. */
export interface LoanBlock {
  group: LoanGroup;
  /** Indexes of its first and last line. */
  first: number;
  last: number;
}

/** One line of the list; without a loan it is the heading of its block. */
export interface LoanLine {
  key: string;
  block: LoanBlock;
  loan?: LoanRow;
}

/** All lines of a list from top to bottom. Closed groups show their heading only. */
export function layOutLines(
  groups: readonly LoanGroup[],
  { hasHeadings, closed }: { hasHeadings: boolean; closed: ReadonlySet<string> },
): LoanLine[] {
  const lines: LoanLine[] = [];
  for (const group of groups) {
    const block = { group, first: lines.length, last: 0 };
    if (hasHeadings) lines.push({ key: group.id, block });
    if (!hasHeadings || !closed.has(group.id))
      for (const loan of group.rows) lines.push({ key: loan._id, block, loan });
    block.last = lines.length - 1;
  }
  return lines;
}

/** The lines in view with some beyond both edges, the headings above them, and a line to keep wherever it is. */
export function drawnLines(
  lines: readonly LoanLine[],
  { first, last, kept }: { first: number; last: number; kept?: number },
): number[] {
  const from = Math.max(0, first);
  const to = Math.min(lines.length - 1, last);
  const indexes = Array.from({ length: Math.max(0, to - from + 1) }, (_, offset) => from + offset);
  const apart = [from, ...(kept === undefined ? [] : [kept])].flatMap((index) => {
    const line = lines[index];
    return line ? [line.block.first, index] : [];
  });
  return [...new Set([...indexes, ...apart])].toSorted((a, b) => a - b);
}
