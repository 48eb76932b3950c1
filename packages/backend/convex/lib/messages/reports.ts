import { fetchWithin } from "@velto/utils/fetch-within";
import { UPLOADS } from "@velto/definitions/limits";
import { internal } from "../../_generated/api";
import type { ActionCtx } from "../../_generated/server";
import { instructions } from "../../partners/twilio";
import type { ArrivedText } from "./receive";

// What the telephone company tells of texts. The signature has been checked.

type Fields = Record<string, string>;

const STATES: Record<string, "send" | "delivered" | "read" | "undelivered" | undefined> = {
  sent: "send",
  delivered: "delivered",
  read: "read",
  undelivered: "undelivered",
  failed: "undelivered",
};

export async function followText(ctx: ActionCtx, fields: Fields): Promise<void> {
  const { messageId = "", participantId = "", MessageStatus = "", MessageSid: externalId } = fields;
  const status = STATES[MessageStatus];
  if (status) await ctx.runMutation(internal.smsDelivery.reported, { messageId, participantId, status, externalId });
}

const LONGEST_DOWNLOAD = 60_000;

async function fetchMedia(ctx: ActionCtx, url: string, filename: string) {
  const { TELEPHONY_ADDRESS: address = "", TELEPHONY_KEY: key = "" } = process.env;
  // The secret goes to the company and to nobody else, whatever address a report names.
  if (new URL(url).origin !== new URL(address).origin) return null;
  const response = await fetchWithin(LONGEST_DOWNLOAD, url, { headers: { authorization: `Basic ${btoa(key)}` } });
  if (!response.ok) throw new Error(`The file of a message can't be fetched: ${response.status}.`);
  const file = await response.blob();
  const contentType = file.type.split(";")[0]!;
  if (file.size > UPLOADS.smsMedia.bytes || !UPLOADS.smsMedia.types.some((type) => type === contentType)) return null;
  return { storageId: await ctx.storage.store(file), contentType, size: file.size, filename };
}

export async function takeText(ctx: ActionCtx, fields: Fields): Promise<string> {
  const { From: from = "", To: to = "", Body: body, MessageSid: externalId = "", NumMedia = "0" } = fields;
  const count = Math.min(Number(NumMedia) || 0, 10);
  const media: NonNullable<ArrivedText["media"]> = [];
  for (let place = 0; place < count; place += 1) {
    const url = fields[`MediaUrl${place}`];
    const file = url ? await fetchMedia(ctx, url, `Attachment ${place + 1}`) : null;
    if (file) media.push(file);
  }
  await ctx.runMutation(internal.smsDelivery.receiveSms, { from, to, body, externalId, media });
  return instructions();
}
