import { afterEach, expect, test, vi } from "vitest";
import { fetchWithin } from "./fetch-within";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["breaks requests off", undefined],
  ["can't", class {}],
])("an answer is there in time as a whole, in a runtime that %s", async (_, controller) => {
  if (controller) vi.stubGlobal("AbortController", controller);
  const asked = vi.fn<typeof fetch>(async (address) => {
    const body = new ReadableStream<Uint8Array>({
      start(stream) {
        stream.enqueue(new TextEncoder().encode("Hello"));
        // The rest of a slow answer never comes.
        if (address === "quick") stream.close();
      },
    });
    return new Response(body, { status: 201, headers: { "content-type": "text/plain" } });
  });
  vi.stubGlobal("fetch", asked);
  const answer = await fetchWithin(5000, "quick", { method: "POST" });
  expect([answer.status, answer.headers.get("content-type"), await answer.text()]).toEqual([
    201,
    "text/plain",
    "Hello",
  ]);
  await expect(fetchWithin(20, "slow")).rejects.toThrow("took too long");
  expect(asked.mock.calls[1]![1]?.signal?.aborted).toBe(controller ? undefined : true);
});
