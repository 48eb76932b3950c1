import type { SmsMessageRow, SmsRow } from "../data/rows";
import { recipientLabel } from "../recipient";

const isDone = (status: string | undefined) => status === "delivered" || status === "read";
const isLost = (status: string | undefined) => status === "failed" || status === "undelivered";

export interface DeliverySummary {
  /** How many of a group have a message: "2/3 Delivered · 1 Failed". */
  text: string;
  /** Who didn't get the message and why, one per line. */
  lost: string;
}

export function smsDeliverySummary(
  { providerParts = [] }: Pick<SmsMessageRow, "providerParts">,
  recipients: SmsRow["participants"],
): DeliverySummary | undefined {
  if (providerParts.length === 0 || recipients.length < 2) return undefined;
  let delivered = 0;
  const lost: string[] = [];
  for (const person of recipients) {
    const copies = providerParts.map(({ deliveries = [] }) =>
      deliveries.find(({ participantId }) => participantId === person._id),
    );
    const fault = copies.find((copy) => isLost(copy?.status));
    if (fault) lost.push([recipientLabel(person), fault.reason].filter(Boolean).join(": "));
    else if (copies.every((copy) => isDone(copy?.status))) delivered += 1;
  }
  if (delivered + lost.length === 0) return undefined;
  const failed = lost.length > 0 ? ` · ${lost.length} Failed` : "";
  return { text: `${delivered}/${recipients.length} Delivered${failed}`, lost: lost.join("\n") };
}
