import { fetchWithin } from "@velto/utils/fetch-within";
import { escapeMarkup } from "@velto/utils/escape-markup";
import { parseUrl } from "@velto/utils/parse-url";
import type { PartnerAccess } from "./choosePartner";
import type { TelephonyPartner } from "./telephony";

const LONGEST_ANSWER = 15_000;
export const RING_SECONDS = "25";

export const LOGIN_REFUSED = "The telephone company doesn't accept Velto's login. Ask your administrator to renew it.";

export type Fields = Record<string, string | string[]>;

/** Lists go out as one field several times. */
export function formOf(fields: Fields): URLSearchParams {
  const form = new URLSearchParams();
  for (const [name, value] of Object.entries(fields)) for (const one of [value].flat()) form.append(name, one);
  return form;
}

/** The key holds the account and its secret with a colon between them, as the company's interface wants them. */
export function twilioClient({ address, key }: PartnerAccess) {
  const account = key.split(":")[0] ?? "";
  const ask = async (path: string, init: RequestInit): Promise<Response> => {
    const headers = { authorization: `Basic ${btoa(key)}` };
    const url = `${address}/2010-04-01/Accounts/${account}/${path}.json`;
    const response = await fetchWithin(LONGEST_ANSWER, url, { ...init, headers });
    if (!response.ok) throw new Error(`The telephone company answered with status ${response.status}.`);
    return response;
  };
  return {
    post: async (path: string, fields: Fields): Promise<void> => {
      await ask(path, { method: "POST", body: formOf(fields) });
    },
    get: async (path: string): Promise<unknown> => (await ask(path, {})).json(),
  };
}

/** A file that the company keeps. The secret goes to it and to nobody else, whatever address a report names: null then. */
export async function fetchKept(url: string, longest: number): Promise<Blob | null> {
  const { TELEPHONY_ADDRESS: address = "", TELEPHONY_KEY: key = "" } = process.env;
  if (parseUrl(url)?.origin !== new URL(address).origin) return null;
  const response = await fetchWithin(longest, url, { headers: { authorization: `Basic ${btoa(key)}` } });
  if (!response.ok) throw new Error(`A file of the telephone company can't be fetched: ${response.status}.`);
  return response.blob();
}

/** Where the company tells what happens to somebody on a call. */
export const callback = (name: string, query: Record<string, string> = {}) =>
  [`${process.env.CONVEX_SITE_URL}/twilio/${name}`, new URLSearchParams(query).toString()].filter(Boolean).join("?");

/** The company tells nothing twice by itself. This asks it to, should we be away or fail. */
export const RETRIES = "#rc=3&rp=all";

/** Where it tells what has happened. Whoever hears it a second time has to know it. */
export const report = (name: string, query?: Record<string, string>) => callback(name, query) + RETRIES;

/** One instruction in the company's own markup. */
export const markup = (name: string, attributes: Record<string, string>, content = "") =>
  `<${name}${Object.entries(attributes)
    .map(([key, value]) => ` ${key}="${escapeMarkup(value)}"`)
    .join("")}>${content}</${name}>`;

export const instructions = (...content: string[]) =>
  `<?xml version="1.0" encoding="UTF-8"?><Response>${content.join("")}</Response>`;

/** What is told of a call, and what is kept of it. Whoever joins it first decides that for all, so everybody asks for it. */
export const habitsOf = (voiceCallId: string, isRecorded: boolean | undefined) => ({
  statusCallback: report("conference", { voiceCallId }),
  statusCallbackEvent: ["start", "end", "join", "leave", "mute", "hold", "speaker"],
  ...(isRecorded && {
    record: "record-from-start",
    recordingStatusCallback: report("recording", { voiceCallId, kind: "recording" }),
  }),
});

const STAYS_OPEN = { EndConferenceOnExit: "false" };

/** Calls are conferences named by their record; people in them are named by their label. */
export function twilio(access: PartnerAccess): TelephonyPartner {
  const { get, post } = twilioClient(access);
  const conference = (providerCallId: string | undefined) => {
    if (!providerCallId) throw new Error("The telephone company hasn't named this call yet.");
    return `Conferences/${encodeURIComponent(providerCallId)}`;
  };
  return {
    invite: async ({ voiceCallId, providerCallId, isRecorded, leavesMessage }, { label, from, target, callToken }) => {
      const query = { voiceCallId, label };
      const { statusCallback, statusCallbackEvent, record, recordingStatusCallback } = habitsOf(
        voiceCallId,
        isRecorded,
      );
      const device = "membershipId" in target && new URLSearchParams({ voiceCallId }).toString();
      await post(`Conferences/${encodeURIComponent(voiceCallId)}/Participants`, {
        From: from,
        ...(callToken && { CallToken: callToken }),
        To: "membershipId" in target ? `client:${target.membershipId}?${device}` : target.phoneNumber,
        Label: label,
        Timeout: RING_SECONDS,
        Beep: "false",
        EarlyMedia: "true",
        StatusCallback: report("leg", query),
        StatusCallbackEvent: ["initiated", "answered", "completed"],
        ConferenceStatusCallback: statusCallback,
        ConferenceStatusCallbackEvent: statusCallbackEvent,
        ...(record && { ConferenceRecord: record, ConferenceRecordingStatusCallback: recordingStatusCallback }),
        // It is paid for. Whoever speaks to a machine by itself waits until that has said its greeting.
        ...(label === "callee" &&
          !device && {
            MachineDetection: leavesMessage ? "DetectMessageEnd" : "Enable",
            AmdStatusCallback: report("answered", query),
          }),
      });
      // A colleague who is brought in may stay on the call when its first caller leaves.
      if (device && label !== "callee" && providerCallId)
        await post(`${conference(providerCallId)}/Participants/caller`, STAYS_OPEN).catch(() => undefined);
    },
    hold: ({ providerCallId }, label, held) =>
      post(`${conference(providerCallId)}/Participants/${encodeURIComponent(label)}`, { Hold: String(held) }),
    record: ({ providerCallId }, isOn) =>
      post(
        `${conference(providerCallId)}/Recordings/Twilio.CURRENT`,
        isOn ? { Status: "in-progress" } : { Status: "paused", PauseBehavior: "skip" },
      ),
    leaveMessage: async ({ participantCallSid, providerCallId }, url) => {
      if (!participantCallSid) throw new Error("Nobody has answered yet.");
      // Who gets instructions of their own leaves the conference, which then ends for the member.
      await post(`Calls/${encodeURIComponent(participantCallSid)}`, {
        Twiml: instructions(markup("Play", {}, escapeMarkup(url)), markup("Hangup", {})),
      });
      await post(conference(providerCallId), { Status: "completed" });
    },
    isOver: async ({ providerCallId }) =>
      ((await get(conference(providerCallId))) as { status?: string }).status === "completed",
    hangUp: async ({ providerCallId }, lines) => {
      const calls = lines.map((line) => `Calls/${encodeURIComponent(line)}`);
      const all = providerCallId ? [conference(providerCallId), ...calls] : calls;
      await Promise.allSettled(all.map((path) => post(path, { Status: "completed" })));
    },
  };
}
