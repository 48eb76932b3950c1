import { afterEach, expect, test, vi } from "vitest";
import { addDemoAccounts } from "./demo/connections";
import { membersByName } from "./demo/people";
import { addOrganization, startBackend } from "./lib/fixture.support";

afterEach(() => vi.unstubAllEnvs());

test("events from outside are raised with the key alone, and never beside a real partner", async () => {
  const backend = startBackend();
  const { members } = await addOrganization(backend, "osprey", { Nora: "admin" });
  const company = await addOrganization(backend, "tallowbridge", { Nora: "admin" });
  await backend.run(async (ctx) => {
    const [organization, people] = [(await ctx.db.get(company.orgId))!, await membersByName(ctx, company.orgId)];
    await addDemoAccounts(ctx, { organization, orgId: company.orgId, members: people, now: 0 });
  });
  const raise = async (event: string, body: object, authorization = "Bearer key") => {
    const headers = { authorization, "content-type": "application/json" };
    return (await backend.fetch(`/sandbox/${event}`, { method: "POST", headers, body: JSON.stringify(body) })).status;
  };
  const letter = { from: "ada@example.com", to: "nora@example.com", subject: "Closing", message: "When is it?" };
  const write = (authorization: string) => raise("email", letter, authorization);

  vi.stubEnv("SANDBOX_KEY", "");
  expect(await write("Bearer ")).toBe(404);
  vi.stubEnv("SANDBOX_KEY", "key");
  expect([await write(""), await write("Bearer guess"), await write("Bearer key")]).toEqual([404, 404, 200]);
  const stranger = { from: "+15035550152", to: "+16145550999" };
  expect([await raise("call", stranger), await raise("sms", { ...stranger, body: "Hi" })]).toEqual([400, 400]);
  vi.stubEnv("TELEPHONY_ADDRESS", "https://telephone.example");
  expect(await write("Bearer key")).toBe(404);

  // Nora works for both, and has connected her mail account in one of them.
  const letters = await backend.run((ctx) => ctx.db.query("inboxItems").collect());
  expect(letters.map(({ membershipId }) => membershipId)).toEqual([company.members.Nora]);
  expect(members.Nora).not.toBe(company.members.Nora);
});
