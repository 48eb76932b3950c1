import type { MappingProposal } from "@velto/leads/import-mapping";
import { readProposal } from "@velto/leads/read-proposal";
import { useEffect, useState } from "react";
import { desktopFetch } from "@/lib/desktop-fetch";
import type { LeadFileFacts } from "./lead-file-reader";

const BY_HAND = "Couldn't generate a mapping. Map the columns yourself.";

export interface ProposalState {
  isRunning: boolean;
  proposal?: MappingProposal;
  error?: string;
}

async function request({ columnNames, records }: LeadFileFacts, signal: AbortSignal): Promise<ProposalState> {
  try {
    const body = JSON.stringify({ columnNames, firstFiveRecords: records });
    const response = await desktopFetch("/api/import/generate-mapping", { method: "POST", body, signal });
    const answer = (await response.json()) as { error?: unknown } | null;
    const proposal = response.ok ? readProposal(answer, columnNames) : null;
    if (proposal) return { isRunning: false, proposal };
    return { isRunning: false, error: typeof answer?.error === "string" ? answer.error : BY_HAND };
  } catch {
    return { isRunning: false, error: BY_HAND };
  }
}

/** Asks the web service once per file which columns belong to which fields. Without an answer the member maps them. */
export function useMappingProposal(file: LeadFileFacts): ProposalState {
  const [state, setState] = useState<ProposalState>({ isRunning: true });
  useEffect(() => {
    const leaving = new AbortController();
    void request(file, leaving.signal).then((next) => {
      if (!leaving.signal.aborted) setState(next);
    });
    return () => leaving.abort();
  }, [file]);
  return state;
}
