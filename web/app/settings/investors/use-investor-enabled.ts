import { api } from "@velto/backend/convex/_generated/api";
import type { InvestorDefinition } from "@velto/pricing/wholesale-lenders";
import { toastManager } from "@velto/ui/components/toast";
import { useState } from "react";
import { useSave } from "@/lib/data/use-save";

interface InvestorState {
  investor: InvestorDefinition;
  /** The stored value. */
  enabled: boolean;
}

/** Enables or disables an investor, one change at a time. */
export function useInvestorEnabled({ investor, enabled }: InvestorState) {
  const { nmlsId, title } = investor;
  const [wanted, setWanted] = useState<boolean>();
  const failure = { title: `Could Not ${enabled ? "Disable" : "Enable"} ${title}`, advice: "Try again." };
  const add = useSave(api.orgInvestors.add, failure);
  const update = useSave(api.orgInvestors.update, { ...failure, shown: () => ({ enabled }) });

  const setEnabled = async (next: boolean) => {
    if (wanted !== undefined) return;
    setWanted(next);
    const isKnown = !next || (await add({ nmlsId })) !== undefined;
    const isDone = isKnown && (await update({ nmlsId, update: { enabled: next } })) !== undefined;
    if (isDone) toastManager.add({ type: "success", title: `${title} ${next ? "Enabled" : "Disabled"}` });
    setWanted(undefined);
  };
  return { enabled: wanted ?? enabled, pending: wanted !== undefined, setEnabled };
}
