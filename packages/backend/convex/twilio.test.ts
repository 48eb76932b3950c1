import { afterEach, expect, test, vi } from "vitest";
import { addOrganization, startBackend } from "./lib/fixture.support";
import { signatureOf } from "./twilio";

afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

test("signatures follow the published rule", () => {
  const address = "https://example.com/twilio/place?voiceCallId=1";
  expect(signatureOf(address, { To: "+1", From: "client:a" }, "secret")).toBe("926iFIv8Rg4O4CHzmJnxA8XB+yM=");
});

test("a signed call to our number joins a conference and rings its holder; unsigned ones aren't heard", async () => {
  vi.stubEnv("TELEPHONY_ADDRESS", "https://company.example");
  vi.stubEnv("TELEPHONY_KEY", "account:secret");
  const asked: [string, Record<string, string>][] = [];
  vi.stubGlobal("fetch", async (url: string, { body }: { body: URLSearchParams }) => {
    asked.push([url, Object.fromEntries(body)]);
    return new Response("{}");
  });
  const backend = startBackend();
  const { orgId, members } = await addOrganization(backend, "one", { Nora: "admin" });
  const number = "+16145550101";
  await backend.run((ctx) =>
    ctx.db.insert("telephonyNumbers", {
      orgId,
      number,
      assignment: { type: "personal", membershipId: members.Nora! },
      enabled: true,
      smsReady: true,
      voiceReady: true,
      numberType: "local",
    }),
  );
  const fields = { From: "+18045550101", To: number };
  const post = (signature: string) =>
    backend.fetch("/twilio/arrive", {
      method: "POST",
      headers: { "x-twilio-signature": signature },
      body: new URLSearchParams(fields).toString(),
    });
  expect((await post("forged")).status).toBe(404);
  const answer = await post(signatureOf(`${process.env.CONVEX_SITE_URL}/twilio/arrive`, fields, "secret"));
  expect(await answer.text()).toMatch(/<Response><Dial><Conference participantLabel="caller".*<\/Response>/);
  expect(asked).toMatchObject([
    [
      expect.stringMatching(/^https:\/\/company\.example\/2010-04-01\/Accounts\/account\/Conferences\/.*Participants/),
      { Label: "callee", To: expect.stringContaining(`client:${members.Nora}?voiceCallId=`) as string },
    ],
  ]);
});
