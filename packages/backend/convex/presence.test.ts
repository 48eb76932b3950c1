import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

beforeEach(() => vi.useFakeTimers({ now: Date.parse("2026-03-10T15:00:00Z") }));
afterEach(() => vi.useRealTimers());

test("members see each other on a loan until they leave or fall silent", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "processor" });
  const { _id: roomId } = await company.addLoan({ officer: "Nora" });
  const beat = (name: "Nora" | "Caleb", sessionId: string = name, userId: string = company.members[name]!) =>
    company.as(name).mutation(api.presence.heartbeat, { roomId, userId, sessionId, interval: 10_000 });
  const { roomToken, sessionToken } = await beat("Nora");
  const present = async () =>
    (await company.as("Caleb").query(api.presence.list, { roomToken })).map(({ userId }) => userId);
  const { Nora, Caleb } = company.members;

  await expect(beat("Caleb", "x", Nora)).rejects.toThrow("permission");
  expect((await beat("Caleb")).roomToken).toBe(roomToken);
  await beat("Nora", "a second window");
  expect(await present()).toEqual([Nora, Caleb]);

  await backend.mutation(api.presence.disconnect, { sessionToken });
  expect(await present()).toEqual([Caleb, Nora]);

  const passSeconds = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    await backend.finishInProgressScheduledFunctions();
  };
  await passSeconds(20);
  await beat("Caleb");
  await passSeconds(10);
  expect(await present()).toEqual([Caleb]);
});
