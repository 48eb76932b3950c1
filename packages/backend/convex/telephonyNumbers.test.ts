import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

/** What the telephone company has charged, by our ids. */
let ledger: Set<string>;
let charged: string[];
/** Whether the company's answers get lost. */
let isLineCut: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  ledger = new Set();
  charged = [];
  isLineCut = false;
  vi.stubEnv("EXCHANGE_URL", "http://exchange");
  vi.stubGlobal("fetch", async (_url: string, { body }: { body: string }) => {
    const { type, id, item } = JSON.parse(body) as { type: string; id: string; item: string };
    if (type === "findOrder" && !ledger.has(id)) {
      return Response.json({ error: "Nothing was ordered under this id." }, { status: 409 });
    }
    if (type === "order" && !ledger.has(id)) {
      ledger.add(id);
      charged.push(item);
    }
    if (isLineCut) throw new TypeError("fetch failed");
    return Response.json({});
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

async function open() {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin", Caleb: "loan_officer", Bea: "borrower" });
  const nora = company.as("Nora");
  const settle = () => backend.finishAllScheduledFunctions(() => vi.runAllTimers());
  const list = async (type: "personal" | "system", searchQuery?: string) =>
    (
      await nora.query(api.telephonyNumbers.list, { type, searchQuery, paginationOpts: { cursor: null, numItems: 20 } })
    ).page.map(({ number, assigneeName, voiceReady }) => [number, assigneeName, voiceReady]);
  const to = (member: string) => ({ type: "personal" as const, membershipId: company.members[member]! });
  return { backend, company, nora, settle, list, to };
}

const NUMBER = "+16145550150";
const SYSTEM = { type: "system" as const };

test("a number is found, rented once however often it is asked for, and offered no more", async () => {
  const { nora, settle, list, to } = await open();
  const search = (searchQuery: string) =>
    nora.action(api.telephonyNumbers.searchAvailable, { searchQuery, type: "local" });
  expect((await search("(614)"))[0]).toMatchObject({ phoneNumber: NUMBER, locality: "Columbus" });
  expect(await search("000")).toEqual([]);
  const wanted = { phoneNumber: NUMBER, assignment: to("Caleb") };
  await Promise.all([
    nora.action(api.telephonyNumbers.purchase, wanted),
    nora.action(api.telephonyNumbers.purchase, wanted),
  ]);
  await nora.action(api.telephonyNumbers.purchase, wanted);
  await settle();
  expect(charged).toEqual([`number ${NUMBER}`]);
  expect(await list("personal")).toEqual([[NUMBER, "Caleb", true]]);
  expect((await search("614"))[0]!.phoneNumber).toBe("+16145550151");
  const second = { phoneNumber: "+16145550151", assignment: to("Caleb") };
  await expect(nora.action(api.telephonyNumbers.purchase, second)).rejects.toThrow("Caleb already has a number.");
});

test("a number whose answer got lost is ours a little later; one that never reached the company isn't", async () => {
  const { backend, company, nora, settle, list } = await open();
  isLineCut = true;
  await expect(nora.action(api.telephonyNumbers.purchase, { phoneNumber: NUMBER, assignment: SYSTEM })).rejects.toThrow(
    "fetch failed",
  );
  const { orgId } = company;
  await backend.mutation(internal.numberSetUp.beginPurchase, {
    orgId,
    phoneNumber: "+16145550160",
    assignment: SYSTEM,
  });
  isLineCut = false;
  expect(await list("system")).toEqual([]);
  await settle();
  expect(await list("system")).toEqual([[NUMBER, undefined, true]]);
  expect(charged).toHaveLength(1);
  expect(await backend.run((ctx) => ctx.db.query("numberPurchases").collect())).toEqual([]);
});

test("a number moves between members and pools, and texts again once it has joined the new pool's campaign", async () => {
  const { backend, company, nora, settle, list, to } = await open();
  await backend.run(async (ctx) => {
    const { orgId } = company;
    const telephonyConfigId = await ctx.db.insert("telephonyConfigs", { orgId, workflowId: "done" });
    const approved = { sid: "service", status: "APPROVED" };
    const { EMPTY_BUSINESS } = await import("./lib/calls/onboarding");
    await ctx.db.insert("onboardingRuns", {
      orgId,
      telephonyConfigId,
      workflowId: "done",
      status: "completed",
      mode: "mock",
      pendingInput: null,
      steps: [],
      numbers: [],
      quote: null,
      business: EMPTY_BUSINESS,
      registrations: { campaign: approved, automationCampaign: approved },
    });
  });
  await nora.action(api.telephonyNumbers.purchase, { phoneNumber: NUMBER, assignment: to("Nora") });
  const caleb = company.as("Caleb");
  const reason = async (who = nora) => (await who.query(api.sms.viewer, {})).sendDisabledReason;
  expect(await reason()).toBeNull();
  const numberId = (await nora.query(api.telephonyNumbers.members, {})).find(
    ({ fullName }) => fullName === "Nora",
  )!.assignedNumberId!;
  await nora.mutation(api.telephonyNumbers.assign, { numberId, assignment: to("Caleb") });
  expect([await reason(), await reason(caleb)]).toEqual(["Assign a personal number to start messaging", null]);
  await nora.mutation(api.telephonyNumbers.assign, { numberId, assignment: SYSTEM });
  expect([await list("personal"), await list("system", "555-01")]).toEqual([[], [[NUMBER, undefined, true]]]);
  await settle();
  await nora.mutation(api.telephonyNumbers.assign, { numberId, assignment: to("Nora") });
  expect(await reason()).toBe("Your number is not ready to send messages");
  await settle();
  expect(await reason()).toBeNull();
  // A set-up that was cut off starts again.
  await nora.mutation(api.telephonyNumbers.assign, { numberId, assignment: SYSTEM });
  await backend.run(async (ctx) => {
    for (const { _id } of await ctx.db.system.query("_scheduled_functions").collect()) await ctx.scheduler.cancel(_id);
  });
  vi.advanceTimersByTime(10 * 60_000);
  await backend.mutation(internal.numberSetUp.repeatSetUp, {});
  await settle();
  const { smsReady, setUpAt } = (await backend.run((ctx) => ctx.db.get(numberId)))!;
  expect({ smsReady, setUpAt }).toEqual({ smsReady: true, setUpAt: undefined });
  const toBorrower = nora.mutation(api.telephonyNumbers.assign, { numberId, assignment: to("Bea") });
  await expect(toBorrower).rejects.toThrow("Choose a current member.");
});
