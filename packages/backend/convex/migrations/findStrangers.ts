import type { Doc } from "../_generated/dataModel";
import { correspondentOf } from "../lib/messages/threads";
import { changeRows } from "./migration";

/** Letters of strangers are joined by their addresses. */
export const findStrangers = changeRows("emailThreads", ({ contactId, strangerAddress, latestMessage }) =>
  contactId || strangerAddress || !latestMessage
    ? null
    : { strangerAddress: correspondentOf(latestMessage as Doc<"emailThreads">["latestMessage"]) },
);
