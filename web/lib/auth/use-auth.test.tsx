import { afterEach, expect, test, vi } from "vitest";
import { desktop } from "../desktop";
import { fetchToken } from "./use-auth";

const answer = (status: number, body: object = {}) => ({ status, body: JSON.stringify(body) });

const identity = "nora:s1:o1";
const token = (id: string, organizationId = "o1") =>
  `.${btoa(JSON.stringify({ jti: id, sub: "nora", sessionId: "s1", activeOrganizationId: organizationId }))}.`;

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("an open workspace waits for an absent web service; only a session that has ended ends it", async () => {
  vi.useFakeTimers();
  const request = vi.spyOn(desktop, "authRequest").mockRejectedValue(new Error("Away"));
  // No workspace is open yet: the page says that it can't connect.
  await expect(fetchToken(identity)).resolves.toBeNull();

  request.mockResolvedValue(answer(200, { token: token("first") }));
  await expect(fetchToken(identity)).resolves.toBe(token("first"));

  request.mockRejectedValue(new Error("Away"));
  const renewed = fetchToken(identity);
  await vi.advanceTimersByTimeAsync(660_000);
  request.mockResolvedValue(answer(502));
  await vi.advanceTimersByTimeAsync(20_000);
  request.mockResolvedValue(answer(200, { token: token("first"), isLast: true }));
  await vi.advanceTimersByTimeAsync(20_000);
  // The session has changed to another organisation, but the screen still shows the first one.
  request.mockResolvedValue(answer(200, { token: token("foreign", "o2") }));
  await vi.advanceTimersByTimeAsync(20_000);
  request.mockResolvedValue(answer(200, { token: token("second") }));
  await vi.advanceTimersByTimeAsync(20_000);
  await expect(renewed).resolves.toBe(token("second"));

  request.mockResolvedValue(answer(401));
  await expect(fetchToken(identity)).resolves.toBeNull();
});
