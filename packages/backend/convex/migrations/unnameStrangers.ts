import { changeRows } from "./migration";

/** Conversations kept a borrower's name at numbers that had been corrected since. */
export const unnameStrangers = changeRows("smsParticipants", async ({ entity, phoneNumber, wasUnknown }, ctx) => {
  const contact = entity?.kind === "contact" ? await ctx.db.get(entity.contactId) : null;
  const isStranger = entity?.kind === "contact" && contact?.phone !== phoneNumber;
  if (!isStranger && wasUnknown === undefined) return null;
  return {
    wasUnknown: undefined,
    ...(isStranger && { name: "", email: "", entity: { kind: "phone" as const } }),
  };
});
