import { toastManager } from "@velto/ui/components/toast";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { convex } from "@/lib/data/backend-client";
import { ConnectionNotice } from "./connection-notice";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const answering = { isWebSocketConnected: true, inflightActions: 0, timeOfOldestInflightRequest: null };
const since = new Date();

test.each([
  ["a lost connection", { isWebSocketConnected: false }, true],
  ["a change without an answer", { timeOfOldestInflightRequest: since }, true],
  ["a long action", { timeOfOldestInflightRequest: since, inflightActions: 1 }, false],
])("%s", async (_name, change, isTold) => {
  let state = { ...answering, ...change };
  vi.spyOn(convex, "connectionState").mockImplementation(() => state as never);
  const add = vi.spyOn(toastManager, "add").mockReturnValue("");
  const close = vi.spyOn(toastManager, "close").mockReturnValue();
  vi.useFakeTimers();
  await render(<ConnectionNotice isSignedIn />);
  vi.advanceTimersByTime(8000);
  expect(add).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(add).toHaveBeenCalledTimes(isTold ? 1 : 0);
  expect(close).not.toHaveBeenCalled();
  state = answering;
  vi.advanceTimersByTime(2000);
  expect(close).toHaveBeenCalledTimes(isTold ? 1 : 0);
});

test("a start without a connection is told, and leaves the live line closed until somebody is signed in", async () => {
  const line = vi.spyOn(convex, "connectionState");
  const add = vi.spyOn(toastManager, "add").mockReturnValue("");
  vi.useFakeTimers();
  await render(<ConnectionNotice isSignedIn={false} />);
  vi.advanceTimersByTime(60_000);
  expect(add).toHaveBeenCalledOnce();
  expect(line).not.toHaveBeenCalled();
});
