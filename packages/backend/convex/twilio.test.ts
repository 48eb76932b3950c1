import { afterEach, expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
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
  const company = await addOrganization(backend, "one", { Nora: "admin" });
  const { orgId, members } = company;
  const nora = company.as("Nora");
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
  const post = (path: string, given: Record<string, string>, signature?: string) =>
    backend.fetch(`/twilio/${path}`, {
      method: "POST",
      headers: {
        "x-twilio-signature":
          signature ?? signatureOf(`${process.env.CONVEX_SITE_URL}/twilio/${path}`, given, "secret"),
      },
      body: new URLSearchParams(given).toString(),
    });
  expect((await post("arrive", fields, "forged")).status).toBe(404);
  expect(await (await post("arrive", fields)).text()).toMatch(
    /<Response><Dial><Conference participantLabel="caller".*<\/Response>/,
  );
  expect(asked).toMatchObject([
    [
      expect.stringMatching(/^https:\/\/company\.example\/2010-04-01\/Accounts\/account\/Conferences\/.*Participants/),
      { Label: "callee", To: expect.stringContaining(`client:${members.Nora}?voiceCallId=`) as string },
    ],
  ]);

  // From now on the company writes down what is said.
  const update = { realtimeTranscriptionEnabled: true };
  await nora.mutation(api.automationSettings.update, { update });
  const [, id = ""] = /<Start><Transcription [^>]*voiceCallId=(\w+)/.exec(await (await post("arrive", fields)).text())!;
  await backend.mutation(internal.telephony.participantChanged, {
    voiceCallId: id,
    label: "callee",
    at: 1,
    status: "connected",
  });
  const say = (Track: string, transcript: string) =>
    post(`words?voiceCallId=${id}`, {
      Track,
      TranscriptionEvent: "transcription-content",
      TranscriptionData: JSON.stringify({ transcript }),
    });
  await say("outbound_track", "Hello, this is Nora.");
  await say("inbound_track", "Hi!");
  const call = await nora.query(api.voiceCalls.getCallInfo, { id });
  expect(call?.voiceCall.transcription).toBe("Nora: Hello, this is Nora.\n+18045550101: Hi!");
});
