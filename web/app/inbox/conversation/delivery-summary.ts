import type { SmsMessageRow } from "../data/rows";

const isDone = (status: string | undefined) => status === "delivered" || status === "read";
const isLost = (status: string | undefined) => status === "failed" || status === "undelivered";

/** How many of a group have a message: "2/3 Delivered · 1 Failed". */
export function smsDeliverySummary(
  { providerParts = [] }: Pick<SmsMessageRow, "providerParts">,
  recipients: number,
): string | undefined {
  if (providerParts.length === 0 || recipients < 2) return undefined;
  const people = new Set(providerParts.flatMap(({ deliveries = [] }) => deliveries.map((one) => one.participantId)));
  let [delivered, failed] = [0, 0];
  for (const person of people) {
    const statuses = providerParts.map(
      ({ deliveries = [] }) => deliveries.find(({ participantId }) => participantId === person)?.status,
    );
    if (statuses.every(isDone)) delivered += 1;
    else if (statuses.some(isLost)) failed += 1;
  }
  if (delivered + failed === 0) return undefined;
  return `${delivered}/${recipients} Delivered${failed > 0 ? ` · ${failed} Failed` : ""}`;
}
