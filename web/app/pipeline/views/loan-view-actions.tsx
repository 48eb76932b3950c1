import { api } from "@velto/backend/convex/_generated/api";
import { getLoanViewScope } from "@velto/loan/views/views";
import { DeleteMenu } from "@/components/delete-menu";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { useRouter } from "@/lib/navigation/router-context";
import { recordPatcher, within } from "@/lib/records/record-patcher";
import { useRights } from "@/lib/rights/use-rights";
import type { SavedLoanView } from "./saved-views";

const patchView = recordPatcher<SavedLoanView>(within(api.views.listAvailable));

interface LoanViewActionsProps {
  view: SavedLoanView;
  /** The list that has the view among its tabs. */
  listHref: string;
}

/** Deletes a view. Its filters can't be changed, and it stands in the tabs of everybody who has the list. */
export function LoanViewActions({ view, listHref }: LoanViewActionsProps) {
  const { _id: ownId } = useFastQuery(api.organizationMemberships.getSelf, {});
  const { maySaveViewsForAnyTeam } = useRights();
  const router = useRouter();
  const remove = useSave(api.views.remove, {
    title: "Couldn't Delete View",
    advice: "Try deleting it again.",
    show: (store, { id }) => patchView(store, id, null),
  });
  if (view.createdBy !== ownId && !maySaveViewsForAnyTeam) return null;
  const whose = getLoanViewScope(view) === "personal" ? "your" : "everybody's";
  const onDelete = () => {
    router.push(listHref);
    void remove({ id: view._id });
  };
  return (
    <DeleteMenu noun="View" onDelete={onDelete}>{`"${view.name}" leaves ${whose} tabs. Its loans stay.`}</DeleteMenu>
  );
}
