import { api } from "@velto/backend/convex/_generated/api";
import type { Doc } from "@velto/backend/convex/_generated/dataModel";
import type { FunctionArgs } from "convex/server";
import type { Failure } from "@/lib/data/show-failure";
import { useSave } from "@/lib/data/use-save";
import { recordPatcher, within } from "@/lib/records/record-patcher";
import { shownRecord } from "@/lib/records/shown-record";

export type MarginRuleRow = Doc<"marginRules">;
export type NewMarginRule = FunctionArgs<typeof api.marginRules.insert>;

const patchRule = recordPatcher<MarginRuleRow>(within(api.marginRules.list));

const EDITOR: Failure = { title: "Couldn't Save Margin Rule", advice: "Your input is still here. Try again." };

/** Shows a new rule at the top of the unfiltered list at once; the backend decides whether a search finds it. */
export function useInsertMarginRule() {
  const insertMarginRule = useSave(api.marginRules.insert, {
    ...EDITOR,
    show: (store, rule, pendingId) => {
      for (const { args, value } of store.getAllQueries(api.marginRules.list)) {
        if (!value || args.searchQuery !== undefined || args.paginationOpts.cursor !== null) continue;
        const row = { ...rule, _id: pendingId, _creationTime: Date.now(), orgId: "" } as unknown as MarginRuleRow;
        store.setQuery(api.marginRules.list, args, { ...value, page: [row, ...value.page] });
      }
    },
  });
  return { insertMarginRule };
}

/** `opened` is the rule as the form first showed it. */
export function useUpdateMarginRule(failure = EDITOR, opened?: MarginRuleRow) {
  const updateMarginRule = useSave(api.marginRules.update, {
    ...failure,
    shown: ({ id }) => opened ?? shownRecord(patchRule, id),
    show: (store, { id, update }) => patchRule(store, id, update),
  });
  return { updateMarginRule };
}
