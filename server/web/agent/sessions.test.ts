import { afterEach, expect, test, vi } from "vitest";
import { EMPTY } from "./session";
import { Sessions } from "./sessions";
import type { SessionStore } from "./store";

afterEach(() => void vi.useRealTimers());

test("a chat that waits for its member leaves memory, and comes back from the store", async () => {
  vi.useFakeTimers();
  const read = vi.fn(async () => ({
    status: "waiting" as const,
    context: { ...EMPTY, turn: { turnId: "t", stepIndex: 0, requests: [] } },
    nextIndex: 3,
  }));
  const sessions = new Sessions({ read } as unknown as SessionStore, "http://backend");
  const visitor = { owner: { userId: "u", organizationId: "o" }, token: { text: "", expiresAt: 0 } };
  const before = await sessions.find("s", visitor);
  expect(await sessions.find("s", visitor)).toBe(before);
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  const after = await sessions.find("s", visitor);
  expect(after).not.toBe(before);
  expect(after.isQuiet).toBe(false);
  expect(read).toHaveBeenCalledTimes(2);
  await sessions.close();
});
