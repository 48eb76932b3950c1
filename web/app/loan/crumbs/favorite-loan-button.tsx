import { api } from "@velto/backend/convex/_generated/api";
import { formatLoanKey } from "@velto/loan/loan-key";
import { Button } from "@velto/ui/components/button";
import { Star16 } from "@velto/ui/components/icons/16px/star";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { patchFavorite, showNewFavorite } from "@/lib/records/favorites";

const TRIGGER = <Button variant="ghost" size="icon-sm" />;

/** A refused star goes back to how it is stored. */
const SAYS_ENOUGH = () => {};

/** Keeps the loan at hand in the sidebar and the finder. */
export function FavoriteLoanButton({ loanKey }: { loanKey: string }) {
  const { loan, teamIdentifier, primaryPerson } = useFastQuery(api.loans.workspace, { loanKey });
  const appId = loan._id;
  const appIdentifier = formatLoanKey({ teamIdentifier, loanNumber: loan.loanNumber });
  const favorite = useFastQuery(api.memberFavorites.listMine).find(
    (row) => row.appId === appId || row.appIdentifier === appIdentifier,
  );
  const remove = useSave(api.memberFavorites.remove, {
    onFailure: SAYS_ENOUGH,
    show: (store, { id }) => patchFavorite(store, id, null),
  });
  const insert = useSave(api.memberFavorites.insert, {
    onFailure: SAYS_ENOUGH,
    show: (store, args, pendingId) =>
      showNewFavorite(store, {
        ...args,
        _id: pendingId,
        email: primaryPerson?.email ?? "",
        name: primaryPerson?.fullName || "Unnamed Borrower",
        orgId: loan.orgId,
      }),
  });
  const toggle = () => (favorite ? remove({ id: favorite._id, appId }) : insert({ appId, appIdentifier }));
  const label = favorite ? "Remove from favorites" : "Add to favorites";
  return (
    <Tip>
      <TipTrigger aria-label={label} onClick={() => void toggle()} render={TRIGGER}>
        <Star16 className={favorite && "fill-app-yellow text-app-yellow!"} />
      </TipTrigger>
      <TipPopup side="bottom">{label}</TipPopup>
    </Tip>
  );
}

export function FavoriteLoanButtonSkeleton() {
  return (
    <Button variant="ghost" size="icon-sm" disabled aria-label="Favorite loan">
      <Star16 />
    </Button>
  );
}
