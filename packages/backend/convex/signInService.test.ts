import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubEnv("VELTO_WEB_ORIGIN", "http://127.0.0.1:1");
  vi.stubEnv("VELTO_ADMIN_KEY", "key");
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

/** Passes the time in small steps, so that functions that wait for each other can go on. */
async function pass(seconds: number): Promise<void> {
  for (let step = 0; step < seconds * 10; step++) await vi.advanceTimersByTimeAsync(100);
}

test("the sign-in service ends with the name typed last, however slow or absent it is", async () => {
  const backend = startBackend();
  const nora = (await addOrganization(backend, "coo", { Nora: "admin" })).as("Nora");
  const type = (fullName: string) => nora.mutation(api.userProfiles.update, { fullName });
  const arrived: string[] = [];
  let isAway = false;
  vi.stubGlobal("fetch", async (_url: string, { body }: { body: string }) => {
    if (isAway) throw new TypeError("fetch failed");
    const { name } = JSON.parse(body) as { name: string };
    // The first name arrives after all later ones.
    if (name === "Nora C") await new Promise((resolve) => setTimeout(resolve, 5000));
    arrived.push(name);
    return new Response("{}");
  });

  await type("N");
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  isAway = true;
  for (const name of ["No", "Nora", "Nora C"]) await type(name);
  await pass(2);
  isAway = false;
  expect(arrived).toEqual(["N"]);
  await pass(61);
  await type("Nora Castellan");
  await pass(10);
  expect(arrived).toEqual(["N", "Nora Castellan", "Nora C", "Nora Castellan"]);
});

test("a name waits until the sign-in service knows the backend's new key", async () => {
  const backend = startBackend();
  const nora = (await addOrganization(backend, "coo", { Nora: "admin" })).as("Nora");
  const answers = [401, 200];
  vi.stubGlobal("fetch", async () => new Response("{}", { status: answers.shift()! }));
  await nora.mutation(api.userProfiles.update, { fullName: "Nora Castellan" });
  await pass(2);
  expect(answers).toEqual([200]);
  await pass(61);
  expect(answers).toEqual([]);
});
