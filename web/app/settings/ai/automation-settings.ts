import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { useFastQuery } from "@/lib/data/queries";
import { cachedResult } from "@/lib/data/query-client";
import { useSave } from "@/lib/data/use-save";
import { useSingleFlight } from "@/lib/data/use-single-flight";

export type AutomationSettings = FunctionReturnType<typeof api.automationSettings.getMine>;
type Update = FunctionArgs<typeof api.automationSettings.update>["update"];

export const useAutomationSettings = (): AutomationSettings => useFastQuery(api.automationSettings.getMine, {});

/**
 * `title` and `advice` are shown when the backend refuses a change, after the control has returned to its old value.
 */
export function useUpdateAutomationSettings(title: string, advice: string) {
  const save = useSave(api.automationSettings.update, {
    title,
    advice,
    shown: () => cachedResult(api.automationSettings.getMine, {}),
    show: (store, { update }) => {
      const shown = store.getQuery(api.automationSettings.getMine, {});
      if (shown) store.setQuery(api.automationSettings.getMine, {}, { ...shown, ...update });
    },
  });
  const trySave = useSingleFlight(save);
  return {
    updateAutomationSettings: (update: Update) => void save({ update }),
    tryUpdateAutomationSettings: (update: Update) => void trySave({ update }),
  };
}
