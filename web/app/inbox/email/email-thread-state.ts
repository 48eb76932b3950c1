import type { EmailThread } from "../data/rows";

export const isThreadUnread = ({ markedUnread, latestMessage, readThrough, timestamp }: EmailThread): boolean =>
  Boolean(markedUnread) ||
  (latestMessage.direction === "inbound" && (readThrough === undefined || readThrough < timestamp));

export const replySubject = (subject: string): string => (/^re:/i.test(subject) ? subject : `Re: ${subject}`);

/** Whoever wrote last, or whom we wrote to. */
export const replyAddress = ({ latestMessage: { direction, from, to } }: EmailThread): string | undefined =>
  direction === "inbound" ? from.address : to[0]?.address;

export const mailboxName = ({ name, address }: { name: string; address: string }): string => name || address;
