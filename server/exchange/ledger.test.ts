/*
 * Checks on a real file in a temporary folder that repeated, returned and interrupted orders
 * survive reopening the ledger.
 */
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openLedger } from "./ledger";

test("an order is paid for once, also when it is asked for again after a restart in the middle", () => {
  const folder = mkdtempSync(join(tmpdir(), "ledger-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, "orders.jsonl");
  const ledger = openLedger(file);
  ledger.order("one", "a number");
  ledger.order("one", "a number");
  ledger.order("two", "a brand");
  ledger.giveBack("two");
  // A write cut off in the middle: the line doesn't parse and is skipped, and the next entry
  // brings its own line break.
  appendFileSync(file, '\n{"at":"2026-12-30T15:0');

  const restarted = openLedger(file);
  restarted.order("one", "a number");
  restarted.order("three", "a campaign");
  expect(() => openLedger(file).find("two")).toThrow("Nothing was ordered");
  expect(() => openLedger(file).find("three")).not.toThrow();
  // Repeating "one" adds no line, and giving back "two" writes null, which the pattern doesn't
  // match.
  expect(readFileSync(file, "utf8").match(/"item":"[^"]+"/g)).toHaveLength(3);
});
