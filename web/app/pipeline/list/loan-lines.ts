import type { LoanGroup } from "./loan-groups";
import type { LoanRow } from "@/lib/records/loan-lists";

/** A group as the list shows it: its heading, then its loans. */
export interface LoanBlock {
  group: LoanGroup;
  /** Indexes of its first and last line. */
  first: number;
  last: number;
}

/** One line of the list; without a loan it is the heading of its block. */
interface LoanLine {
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

/** The lines with the headings that they stand under. */
export const withHeadings = (lines: readonly LoanLine[], indexes: readonly number[]): number[] =>
  indexes.flatMap((index) => [lines[index]!.block.first, index]);
