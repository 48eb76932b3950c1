import { appendFileSync, existsSync, readFileSync } from "node:fs";
import { NOT_ORDERED } from "@velto/voice/exchange/reports";

interface Entry {
  readonly at: string;
  readonly id: string;
  /** What was paid for; null when the order was given back. */
  readonly item: string | null;
}

function readEntry(line: string): Entry[] {
  try {
    return [JSON.parse(line) as Entry];
  } catch {
    // This line was being written when the machine stopped, so its order was never confirmed.
    return [];
  }
}

/**
 * What the organisations have ordered of the telephone company, one line an order. Asking again for a known id costs
 * nothing.
 */
export function openLedger(file: string | undefined) {
  const open = new Set<string>();
  const follow = ({ id, item }: Entry) => (item === null ? open.delete(id) : open.add(id));
  if (file && existsSync(file)) readFileSync(file, "utf8").split("\n").flatMap(readEntry).forEach(follow);
  const write = (id: string, item: string | null) => {
    const entry: Entry = { at: new Date().toISOString(), id, item };
    // Begins with the line break, so that a half-written line spoils no later one.
    if (file) appendFileSync(file, `\n${JSON.stringify(entry)}`, { mode: 0o600, flush: true });
    follow(entry);
  };
  return {
    order: (id: string, item: string): void => {
      if (!open.has(id)) write(id, item);
    },
    find: (id: string): void => {
      if (!open.has(id)) throw new Error(NOT_ORDERED);
    },
    giveBack: (id: string): void => {
      if (open.has(id)) write(id, null);
    },
  };
}
