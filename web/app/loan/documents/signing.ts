import type { DocumentWorkspaceEntry } from "./records";

const STATES: Record<string, string> = {
  signed: "Signed",
  partially_signed: "Partially Signed",
  awaiting_signatures: "Awaiting Signatures",
};

export const signingText = (status: string | undefined): string => STATES[status ?? ""] ?? "No Signatures Required";

/** Which signatures a document still lacks. */
export function missingSignatures(entry: DocumentWorkspaceEntry): string | undefined {
  const status = "signingStatus" in entry ? entry.signingStatus : undefined;
  return status === "signed" ? undefined : STATES[status ?? ""];
}
