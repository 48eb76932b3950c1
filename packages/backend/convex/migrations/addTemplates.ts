import { addStandardTemplates } from "../lib/messages/standardTemplates";
import { changeRows } from "./migration";

/** Who joined a company before its people began with texts for their messages. */
export const addTemplates = changeRows("organizationMemberships", async ({ _id, orgId, role, isRemoved }, ctx) => {
  if (!isRemoved && role !== "borrower") await addStandardTemplates(ctx, { _id: _id!, orgId: orgId! });
  return null;
});
