import { Combobox } from "@base-ui/react/combobox";
import { api } from "@velto/backend/convex/_generated/api";
import { authClient } from "@/lib/auth/auth-client";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";
import { useFastQuery } from "@/lib/data/queries";
import { memberName } from "@/lib/names/member-name";
import { useMemberNames } from "@/lib/names/use-member-names";
import { useRights } from "@/lib/rights/use-rights";
import { favoriteItems, getFinderItems, loanItem, teamItem } from "./finder-items";

const FIRST_LOANS = 5;
const MORE_LOANS = 10;

/** Loans that match the text, then the screens, favourites and teams that do. */
export function useFinderItems(text: string) {
  const loans = usePaginatedQuery(api.loans.search, text === "" ? "skip" : { searchQuery: text }, {
    initialNumItems: FIRST_LOANS,
  });
  const favorites = useFastQuery(api.memberFavorites.listMine);
  const teams = useFastQuery(api.teams.getMine);
  const self = useFastQuery(api.organizationMemberships.getSelf);
  const userName = useMemberNames()(self._id, memberName(self));
  const companyName = authClient.useActiveOrganization().data?.name || "Workspace";
  const { mayAdminister } = useRights();
  const { contains } = Combobox.useFilter();

  const local = [
    ...getFinderItems({ companyName, userName, mayAdminister }),
    ...favorites.flatMap(favoriteItems),
    ...teams.map((team) => teamItem(team, companyName)),
  ];
  const matching =
    text === "" ? local : local.filter(({ label, description }) => contains(`${label} ${description}`, text));
  const found = loans.results.map(loanItem);
  const isFound = new Set(found.map(({ href }) => href));
  const isLoading = text !== "" && loans.isLoading;
  return {
    // A favourite that the search has found stands in the list once.
    items: [...found, ...matching.filter(({ href }) => !isFound.has(href))],
    isLoading,
    /** Not one loan page is there yet. */
    isSearching: text !== "" && loans.status === "LoadingFirstPage",
    loadMore: loans.status === "CanLoadMore" ? () => loans.loadMore(MORE_LOANS) : undefined,
  };
}
