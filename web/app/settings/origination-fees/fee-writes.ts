import { api } from "@velto/backend/convex/_generated/api";
import type { Doc } from "@velto/backend/convex/_generated/dataModel";
import type { FunctionArgs } from "convex/server";
import type { Failure } from "@/lib/data/show-failure";
import { useSave } from "@/lib/data/use-save";
import { recordPatcher, within } from "@/lib/records/record-patcher";
import { shownRecord } from "@/lib/records/shown-record";

export type OriginationFee = Doc<"originationFees">;
export type FeeInput = FunctionArgs<typeof api.originationFees.insert>;

const patchFee = recordPatcher<OriginationFee>(within(api.originationFees.list));

const EDITOR: Failure = { title: "Couldn't Save Fee", advice: "Your input is still here. Try again." };

/** A new fee stands at the top of the list at once. */
export const useInsertOriginationFee = () =>
  useSave(api.originationFees.insert, {
    ...EDITOR,
    show: (store, fee, pendingId) => {
      for (const { args, value } of store.getAllQueries(api.originationFees.list)) {
        if (!value || args.paginationOpts.cursor !== null) continue;
        const row = { ...fee, _id: pendingId, _creationTime: Date.now(), orgId: "" } as unknown as OriginationFee;
        store.setQuery(api.originationFees.list, args, { ...value, page: [row, ...value.page] });
      }
    },
  });

/** `opened` is the fee as the form first showed it. */
export const useUpdateOriginationFee = (failure = EDITOR, opened?: OriginationFee) =>
  useSave(api.originationFees.update, {
    ...failure,
    shown: ({ id }) => opened ?? shownRecord(patchFee, id),
    show: (store, { id, update }) => patchFee(store, id, update),
  });
