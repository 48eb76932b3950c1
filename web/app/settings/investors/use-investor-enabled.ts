import { api } from "@velto/backend/convex/_generated/api";
import type { InvestorDefinition } from "@velto/pricing/wholesale-lenders";
import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import { useState } from "react";
import { showFailure } from "@/lib/data/show-failure";

interface InvestorState {
  investor: InvestorDefinition;
  /** As it is stored. */
  enabled: boolean;
}

/** Takes an investor up or lets it rest, one change at a time. */
export function useInvestorEnabled({ investor, enabled }: InvestorState) {
  const { nmlsId, title } = investor;
  const [wanted, setWanted] = useState<boolean>();
  const add = useMutation(api.orgInvestors.add);
  const update = useMutation(api.orgInvestors.update);

  const setEnabled = async (next: boolean) => {
    if (wanted !== undefined) return;
    setWanted(next);
    try {
      if (next) await add({ nmlsId });
      await update({ nmlsId, update: { enabled: next } });
      toastManager.add({ type: "success", title: `${title} ${next ? "Enabled" : "Disabled"}` });
    } catch (error) {
      showFailure({ title: `Could Not ${next ? "Enable" : "Disable"} ${title}`, advice: "Try again." }, error);
    }
    setWanted(undefined);
  };
  return { enabled: wanted ?? enabled, pending: wanted !== undefined, setEnabled };
}
