import type { Id } from "../../_generated/dataModel";
import { fileSignature } from "../files/seal";

export const unsubscribeSignature = (letterId: string): string => fileSignature("unsubscribe", letterId);

/** Large mail services want each letter of many to have one. They ask it themselves, so it has to be open to all. */
export function unsubscribeAddress(letterId: Id<"emailMessages">): string | undefined {
  const { CONVEX_SITE_URL: site = "" } = process.env;
  return site.startsWith("https:") ? `${site}/unsubscribe/${letterId}?s=${unsubscribeSignature(letterId)}` : undefined;
}
