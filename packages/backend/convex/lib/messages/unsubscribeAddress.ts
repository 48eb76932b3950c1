import type { Id } from "../../_generated/dataModel";
import { fileSignature } from "../files/seal";

export const unsubscribeSignature = (...named: string[]): string => fileSignature("unsubscribe", ...named);

interface SentLetter {
  _id: Id<"emailMessages">;
  orgId: Id<"organizations">;
  to: string;
}

/**
 * Large mail services want each letter of many to have one. They ask it themselves, so it has to be open to all. It says who
 * wants no more letters from whom: the letter itself may be gone when a copy of the data was brought back.
 */
export function unsubscribeAddress({ _id, orgId, to }: SentLetter): string | undefined {
  const { CONVEX_SITE_URL: site = "" } = process.env;
  const query = new URLSearchParams({ from: orgId, to, s: unsubscribeSignature(_id, orgId, to) });
  return site.startsWith("https:") ? `${site}/unsubscribe/${_id}?${query}` : undefined;
}
