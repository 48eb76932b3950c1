/*
 * Checks with a fake store that waiting for stored events ends at the right moment, and that an
 * event added right after such a wait is still written.
 */
import type { AgentHappening } from "@velto/agent-chat/events";
import { expect, test } from "vitest";
import { EventLog } from "./event-log";
import type { SessionStore } from "./store";

test("what was added counts as stored while an answer still comes in", async () => {
  const writes: (() => void)[] = [];
  // Each write stays pending until the test calls its entry in `writes`.
  const append = () => new Promise<void>((done) => writes.push(done));
  const log = new EventLog("s", { append } as unknown as SessionStore, 0);
  const word: AgentHappening = { type: "text.delta", data: { turnId: "t", messageId: "t", partIndex: 0, text: "Hi" } };
  log.add({ type: "turn.started", data: { turnId: "t" } });
  // The first write has already begun here, so this waits for that one alone and not for the word
  // added next.
  const stored = log.stored();
  log.add(word);
  writes[0]!();
  await stored;
  const both = log.stored();
  await expect.poll(() => writes.length).toBe(2);
  // Arrives during the second write, so `both` must settle without it and the length stays 2.
  log.add({ type: "turn.completed", data: { turnId: "t" } });
  writes[1]!();
  await both;
  expect(log.length).toBe(2);
});

test("what follows at once on something that was stored is stored as well", async () => {
  const log = new EventLog("s", { append: async () => undefined } as unknown as SessionStore, 0);
  log.add({ type: "turn.started", data: { turnId: "t" } });
  await log.stored();
  log.add({ type: "turn.completed", data: { turnId: "t" } });
  await expect.poll(() => log.length).toBe(2);
});
