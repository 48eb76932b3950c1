import { afterEach, expect, test, vi } from "vitest";
import { connectBackend } from "./backend";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a report at which the backend fails for good keeps no later one from it, and none is lost to a full disk", async () => {
  vi.useFakeTimers();
  const heard: string[] = [];
  let isFull = true;
  vi.stubGlobal("fetch", async (address: string) => {
    const report = address.split("/").at(-1)!;
    if (report === "heard") return new Response(null, { status: 500 });
    if (isFull) return new Response(null, { status: 507 });
    heard.push(report);
    return Response.json(null);
  });
  const backend = connectBackend("http://backend", "key", () => false);
  backend.tell("heard", { voiceCallId: "one", label: "caller", text: "Hello?" });
  backend.tell("callEnded", { voiceCallId: "two", terminalStatus: "completed", at: 0 });
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  isFull = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect(heard).toEqual(["callEnded"]);
});
