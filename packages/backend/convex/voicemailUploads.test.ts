import { expect, test } from "vitest";
import { api, internal } from "./_generated/api";
import { spokenWav } from "./demo/calls";
import { addOrganization, startBackend } from "./lib/fixture.support";

test("a recording of a member's own becomes the greeting that callers hear, or one message to leave", async () => {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin", Caleb: "loan_officer" });
  const { orgId, members } = company;
  const [nora, caleb] = [company.as("Nora"), company.as("Caleb")];
  const upload = async (sound: Blob, who = nora) => {
    const { pathname, token } = await who.action(api.voicemailUploads.createUploadToken, {});
    const address = new URL(pathname);
    expect(address.searchParams.get("t")).toBe(token);
    const headers = { "content-type": "audio/wav" };
    const answer = await backend.fetch(address.pathname + address.search, { method: "PUT", headers, body: sound });
    return ((await answer.json()) as { url: string }).url;
  };
  const save = (publicUrl: string, name?: string, who = nora) =>
    who.action(api.voicemailUploads.save, {
      publicUrl,
      recording: name === undefined ? { kind: "inbound" } : { kind: "outbound", name },
    });
  const greeting = await upload(spokenWav(1, 200));
  await save(greeting);
  expect((await nora.query(api.organizationMemberships.getSelf, {})).inboundVoicemailUrl).toBe(greeting);
  const read = async (url: string) => (await backend.fetch(url.slice(new URL(url).origin.length))).status;
  expect(await read(greeting)).toBe(200);

  const number = "+16145550101";
  await backend.run((ctx) =>
    ctx.db.insert("telephonyNumbers", {
      orgId,
      number,
      enabled: true,
      smsReady: true,
      voiceReady: true,
      numberType: "local",
      assignment: { type: "personal", membershipId: members.Nora! },
    }),
  );
  const call = await backend.mutation(internal.telephony.callArrived, { from: "+18045550101", to: number, at: 1 });
  expect(await read(call!.greetingUrl!)).toBe(200);

  const message = await upload(spokenWav(1, 240));
  await save(message, "  Follow-Up ");
  await save(message, "Follow-Up");
  const saved = { name: "Follow-Up", publicUrl: message };
  expect(await nora.query(api.voice.listOutboundVoicemails, {})).toMatchObject([saved]);
  const left = async () =>
    (await nora.query(api.voice.listOutboundVoicemails, {})).filter(({ isLeft }) => isLeft).map(({ name }) => name);
  await save(await upload(spokenWav(1, 260)), "Rates");
  expect(await left()).toEqual(["Rates"]);
  const id = (await nora.query(api.voice.listOutboundVoicemails, {}))[0]!._id;
  await expect(caleb.mutation(api.voice.chooseOutboundVoicemail, { id })).rejects.toThrow("colleague");
  await nora.mutation(api.voice.chooseOutboundVoicemail, { id });
  await save(await upload(spokenWav(1, 280)), "Happy Birthday");
  expect(await left()).toEqual(["Follow-Up"]);
  await expect(caleb.mutation(api.voice.removeOutboundVoicemail, { id })).rejects.toThrow("colleague");
  await nora.mutation(api.voice.removeOutboundVoicemail, { id });
  expect([await left(), await read(message)]).toEqual([["Happy Birthday"], 404]);

  const silence = "Couldn't prepare the audio. Please record it again.";
  const text = await upload(new Blob(["RIFF, and then no sound at all, for more than 44 bytes"]));
  await expect(save(text)).rejects.toThrow(silence);
  await expect(save(await upload(spokenWav(1, 200)), " ")).rejects.toThrow("Enter a name");
  await expect(save(message, "Mine", caleb)).rejects.toThrow("record the message again");
  await expect(save("https://elsewhere.example/files/greeting.wav")).rejects.toThrow("record the message again");
  expect(await caleb.query(api.voice.listOutboundVoicemails, {})).toEqual([]);
});
