import { afterEach, expect, test, vi } from "vitest";
import { connectBackend } from "./backend";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a report at which the backend fails for good keeps no later one from it", async () => {
  vi.useFakeTimers();
  const heard: string[] = [];
  vi.stubGlobal("fetch", async (address: string) => {
    const report = address.split("/").at(-1)!;
    if (report === "heard") return new Response(null, { status: 500 });
    heard.push(report);
    return Response.json(null);
  });
  const backend = connectBackend("http://backend", "key", () => false);
  backend.tell("heard", { voiceCallId: "one", label: "caller", text: "Hello?" });
  backend.tell("callEnded", { voiceCallId: "two", terminalStatus: "completed", at: 0 });
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(heard).toEqual(["callEnded"]);
});
