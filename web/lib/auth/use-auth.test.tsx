import { afterEach, expect, test, vi } from "vitest";
import { desktop } from "../desktop";
import { fetchToken } from "./use-auth";

const answer = (status: number, body: object = {}) => ({ status, body: JSON.stringify(body) });

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("an open workspace waits for an absent web service; only a session that has ended ends it", async () => {
  vi.useFakeTimers();
  const request = vi.spyOn(desktop, "authRequest").mockRejectedValue(new Error("Away"));
  // Nothing is open yet: the page says that it can't connect.
  await expect(fetchToken("nora")).resolves.toBeNull();

  request.mockResolvedValue(answer(200, { token: "first" }));
  await expect(fetchToken("nora")).resolves.toBe("first");

  request.mockRejectedValue(new Error("Away"));
  const renewed = fetchToken("nora");
  await vi.advanceTimersByTimeAsync(660_000);
  request.mockResolvedValue(answer(502));
  await vi.advanceTimersByTimeAsync(20_000);
  request.mockResolvedValue(answer(200, { token: "second" }));
  await vi.advanceTimersByTimeAsync(20_000);
  await expect(renewed).resolves.toBe("second");

  request.mockResolvedValue(answer(401));
  await expect(fetchToken("nora")).resolves.toBeNull();
});
