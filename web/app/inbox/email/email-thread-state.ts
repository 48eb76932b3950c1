import type { EmailThread } from "../data/rows";

export const isThreadUnread = ({ markedUnread, latestMessage, readThrough, timestamp }: EmailThread): boolean =>
  Boolean(markedUnread) ||
  (latestMessage.direction === "inbound" && (readThrough === undefined || readThrough < timestamp));

export const replySubject = (subject: string): string => (/^re:/i.test(subject) ? subject : `Re: ${subject}`);

/** The address of the latest sender, or of the person to whom we wrote last. */
export const replyAddress = ({ latestMessage: { direction, from, to } }: EmailThread): string | undefined =>
  direction === "inbound" ? from.address : to[0]?.address;

export const mailboxName = ({ name, address }: { name: string; address: string }): string => name || address;
