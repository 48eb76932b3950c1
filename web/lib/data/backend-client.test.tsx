import { api } from "@velto/backend/convex/_generated/api";
import { BaseConvexClient } from "convex/browser";
import { ConvexReactClient } from "convex/react";
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import { convex } from "./backend-client";

test("a member who removes what a colleague has just removed hears of no failure", async () => {
  const gone = new ConvexError({ code: "gone", message: "This record no longer exists." });
  const sent = vi.spyOn(ConvexReactClient.prototype, "mutation").mockRejectedValue(gone);
  const id = "asset" as never;
  expect(await convex.mutation(api.loanAssets.remove, { id })).toBeNull();
  await expect(convex.mutation(api.loanAssets.update, { id, update: {} })).rejects.toThrow("no longer exists");
  sent.mockRestore();
});

test("until when a page has seen others' changes is told by the backend's clock", () => {
  const time = Date.parse("2027-01-01T12:00:00Z");
  const [high, low] = new Int32Array(new BigInt64Array([BigInt(time) * 1_000_000n]).buffer).toReversed();
  const seen = vi.spyOn(BaseConvexClient.prototype, "getMaxObservedTimestamp").mockReturnValue({ high, low } as never);
  expect(Math.round(convex.changesUntil())).toBe(time);
  seen.mockRestore();
});
