import { api } from "@velto/backend/convex/_generated/api";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { StopRulesFields } from "../entry/stop-rules-fields";

/** When outreach to a borrower ends by itself. Each change is saved at once. */
export function RulesOfEngagementPageClient() {
  const rules = useFastQuery(api.engagementRules.getMine);
  const save = useSave(api.engagementRules.update, {
    title: "Couldn't Save Engagement Rules",
    advice: "Try changing the setting again.",
    shown: () => rules,
    show: (store, { update }) => {
      const shown = store.getQuery(api.engagementRules.getMine, {});
      if (shown) store.setQuery(api.engagementRules.getMine, {}, { ...shown, ...update });
    },
  });
  return <StopRulesFields rules={rules} change={(update) => void save({ update })} />;
}
