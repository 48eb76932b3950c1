import { v } from "convex/values";
import { afterEach, expect, test, vi } from "vitest";
import { OrderRefusal, orderGateway } from "./orderGateway";

afterEach(() => vi.unstubAllGlobals());

const gateway = orderGateway({ address: "https://credit.example", key: "secret" }, v.object({ score: v.number() }));

// An order that was carried out but counts as refused is placed again: it costs money, and marks the borrower's credit
// twice.
test.each([
  [200, { score: 700 }, { score: 700 }],
  [401, "refused", "uncertain"],
  [404, "refused", null],
  [429, "refused", "uncertain"],
  [503, "uncertain", "uncertain"],
])("status %i: a new order %j, one whose answer was lost %j", async (status, placed, recovered) => {
  vi.stubGlobal("fetch", async () => Response.json({ score: 700 }, { status }));
  const outcome = (asked: Promise<unknown>) =>
    asked.catch((error: unknown) => (error instanceof OrderRefusal ? "refused" : "uncertain"));
  expect(await outcome(gateway.place("1", {}))).toEqual(placed);
  expect(await outcome(gateway.recover("1", {}))).toEqual(recovered);
});
