import { api } from "@velto/backend/convex/_generated/api";
import { afterEach, expect, test, vi } from "vitest";
import { convex } from "./backend-client";
import { followQuery } from "./follow-query";

afterEach(() => void vi.restoreAllMocks());

test("what is followed ends with its last result, or without a fault when it can't be read any more", () => {
  for (const last of ["failed", new Error("Loan not found.")]) {
    let result: unknown = "running";
    let update = () => {};
    const stop = vi.fn();
    vi.spyOn(convex, "watchQuery").mockReturnValue({
      onUpdate: (listener: () => void) => {
        update = listener;
        return stop;
      },
      localQueryResult: () => {
        if (result instanceof Error) throw result;
        return result;
      },
    } as never);
    const told: unknown[] = [];
    const tell = (state: unknown) => told.push(state) > 0 && state !== "running";
    followQuery(api.loans.workspace, { loanKey: "LAK-030" }, { tell, onFailure: () => told.push("gone") });
    expect(stop).not.toHaveBeenCalled();
    result = last;
    update();
    expect([told, stop.mock.calls.length]).toEqual([["running", last === "failed" ? "failed" : "gone"], 1]);
  }
});
