import { api } from "@velto/backend/convex/_generated/api";
import { getLoanViewScope } from "@velto/loan/views/views";
import { Alert, AlertActions, AlertClose, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { CentralDotsHorizontal16 } from "@velto/ui/components/icons/16px/dots-horizontal";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { useState } from "react";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { useRouter } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";
import type { SavedLoanView } from "./saved-views";

interface LoanViewActionsProps {
  view: SavedLoanView;
  /** The list that has the view among its tabs. */
  listHref: string;
}

/** Takes a view back: its filters can't be changed, and it stands in the tabs of everybody who has the list. */
export function LoanViewActions({ view, listHref }: LoanViewActionsProps) {
  const { _id: ownId } = useFastQuery(api.organizationMemberships.getSelf, {});
  const { maySaveViewsForAnyTeam } = useRights();
  const router = useRouter();
  const [isAsking, setIsAsking] = useState(false);
  const remove = useSave(api.views.remove, {
    title: "Couldn't Delete View",
    advice: "Try deleting it again.",
    show: (store, { id }) => {
      for (const { args, value } of store.getAllQueries(api.views.listAvailable))
        if (value)
          store.setQuery(
            api.views.listAvailable,
            args,
            value.filter((each) => each._id !== id),
          );
    },
  });
  const whose = getLoanViewScope(view) === "personal" ? "your" : "everybody's";
  if (view.createdBy !== ownId && !maySaveViewsForAnyTeam) return null;
  return (
    <>
      <MenuRoot>
        <MenuTrigger render={<Button variant="ghost" size="icon-sm" aria-label="View actions" />}>
          <CentralDotsHorizontal16 />
        </MenuTrigger>
        <MenuPortal>
          <MenuPositioner align="start">
            <MenuPopup>
              <MenuItem danger onClick={() => setIsAsking(true)}>
                <Trash />
                <MenuLabel>Delete View…</MenuLabel>
              </MenuItem>
            </MenuPopup>
          </MenuPositioner>
        </MenuPortal>
      </MenuRoot>
      <Alert size="sm" open={isAsking} onOpenChange={setIsAsking}>
        <AlertTitle>Delete View?</AlertTitle>
        <AlertDescription>{`"${view.name}" leaves ${whose} tabs. Its loans stay.`}</AlertDescription>
        <AlertActions>
          <Button
            variant="destructive"
            onClick={() => {
              setIsAsking(false);
              router.push(listHref);
              void remove({ id: view._id });
            }}
          >
            Delete View
          </Button>
          <AlertClose render={<Button variant="ghost" />}>Cancel</AlertClose>
        </AlertActions>
      </Alert>
    </>
  );
}
