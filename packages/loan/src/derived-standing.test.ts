import { expect, test } from "vitest";
import { derivedStanding } from "./derived-standing";

test("a paused loan stands among the halted ones, wherever its submission was", () => {
  const submitted = { stage: "underwriting", submissionStatus: "submitted", updatedAt: 0 } as const;
  const statusOf = (loan: Parameters<typeof derivedStanding>[0]) => derivedStanding(loan).pipelineStatus;
  expect(statusOf({ ...submitted, state: "active" })).toBe("submitted");
  expect(statusOf({ ...submitted, state: "paused" })).toBe("suspended");
  expect(statusOf({ ...submitted, stage: "processing", state: "paused" })).toBe("onHold");
});
