import { afterEach, expect, test, vi } from "vitest";
import { convex } from "@/lib/data/backend-client";
import { delayLeaving, holdSession } from "@/lib/data/save-before-leaving";
import { desktop } from "@/lib/desktop";
import { mayLeaveOrganization, switchOrganization } from "./switch-organization";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("whoever is on a call stays with their organisation", async () => {
  const asked = vi.spyOn(desktop, "authRequest");
  const release = holdSession();
  await expect(switchOrganization("o1")).rejects.toThrow("You're on a call, and it would end.");
  release();
  expect(asked).not.toHaveBeenCalled();
});

const back = { status: 200, body: "{}" };
const refused = { status: 403, body: '{"message":"You are not a member of this organization."}' };

test.each([
  ["follows the session when nothing is lost", false, [], true],
  ["takes the session back for what isn't saved, as soon as the service answers", true, [null, back], false],
  ["follows from where the member doesn't belong any more", true, [refused], true],
])("%s", async (_, isTyping, answers, leaves) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "performance"] });
  // Files before this one may have left a question to a backend that isn't there.
  const line = { ...convex.connectionState(), hasInflightRequests: false };
  vi.spyOn(convex, "connectionState").mockReturnValue(line);
  let asked = 0;
  vi.spyOn(desktop, "authRequest").mockImplementation(async ({ path }) => {
    if (!path.endsWith("/set-active")) return back;
    const answer = answers[asked++];
    if (!answer) throw new Error("Away");
    return answer;
  });
  const release = delayLeaving(() => isTyping);
  const moved = mayLeaveOrganization("o1", () => true);
  await vi.advanceTimersByTimeAsync(10_000);
  release();
  expect([await moved, asked]).toEqual([leaves, answers.length]);
});
