import { callByNumber, type Participant } from "../lib/messages/conversations";
import { changeRows } from "./migration";

/** Conversations kept a borrower's name at numbers that had been corrected since. */
export const unnameStrangers = changeRows("smsParticipants", async (row, ctx) => {
  const { entity, phoneNumber, wasUnknown } = row;
  const contact = entity?.kind === "contact" ? await ctx.db.get(entity.contactId) : null;
  if (contact && contact.phone !== phoneNumber) await callByNumber(ctx, contact, row as Participant);
  return wasUnknown === undefined ? null : { wasUnknown: undefined };
});
