import { renewListed } from "../lib/messages/latest";
import { changeRows } from "./migration";

/** Lists show copies of the latest messages. */
export const copyLatestMessages = changeRows("smsConversations", async ({ _id }, ctx) => {
  await renewListed(ctx, _id!);
  return null;
});
