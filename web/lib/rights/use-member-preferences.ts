import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";
import { useSingleFlight } from "@/lib/data/use-single-flight";

type Update = FunctionArgs<typeof api.memberPreferences.update>;

/** How the member has set up the workspace; nothing for a member without a record. */
export const useMemberPreferences = () => useFastQuery(api.memberPreferences.get);

const applyUpdate = optimistic<Update>((store, { id, update }) => {
  const preferences = store.getQuery(api.memberPreferences.get, {});
  if (preferences?._id === id) store.setQuery(api.memberPreferences.get, {}, { ...preferences, ...update });
});

/** `tryUpdateMemberPreferences` sends one change at a time, for controls that change quickly. */
export function useUpdateMemberPreferences() {
  const updateMemberPreferences = useMutation(api.memberPreferences.update).withOptimisticUpdate(applyUpdate);
  return { updateMemberPreferences, tryUpdateMemberPreferences: useSingleFlight(updateMemberPreferences) };
}
