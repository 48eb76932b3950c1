import { formatPhone } from "@velto/utils/phone";

/** After a pause of this length the thread says again what time it is. */
export const TIME_HEADER_GAP_MS = 15 * 60_000;

/** Messages of one person stand close together for this long after the first of them. */
export const BUBBLE_GROUP_SPAN_MS = 2 * 60_000;

/** The receipt under the member's latest message. */
export const DELIVERY_STATUS_LABELS = {
  send: "Sent",
  delivered: "Delivered",
  read: "Read",
  failed: "Undelivered",
  undelivered: "Undelivered",
} as const;

type SentMessage = { sender?: { name?: string; phoneNumber?: string } | null };

/** Who wrote a message; a number stands as people write it. */
export function senderDisplayName({ sender }: SentMessage): string {
  const name = sender?.name?.trim() || sender?.phoneNumber || "Unknown Sender";
  return formatPhone(name);
}
