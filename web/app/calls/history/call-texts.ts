import { formatPhone } from "@velto/utils/phone";
import type { api } from "@velto/backend/convex/_generated/api";
import { title } from "@velto/utils/title";
import type { FunctionReturnType } from "convex/server";

export type PastCall = FunctionReturnType<typeof api.voiceCalls.list>["page"][number];

/** The other party's name, and a line such as "(614) 555-0150 · Outbound · Completed". */
export function callTexts(
  call: Pick<PastCall, "direction"> &
    Partial<Pick<PastCall, "externalNumber" | "displayName" | "terminalStatus" | "status">>,
  unknownCaller: string,
): { name: string; description: string } {
  const { externalNumber, displayName, direction, terminalStatus, status } = call;
  const phone = externalNumber && formatPhone(externalNumber);
  const facts = [phone, direction !== "unknown" && title(direction), title(terminalStatus || status || "starting")];
  return {
    name: formatPhone(displayName || phone || unknownCaller),
    description: facts.filter(Boolean).join(" · "),
  };
}
