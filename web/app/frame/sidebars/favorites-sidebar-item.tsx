import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { SidebarMenuAction } from "@velto/ui/components/sidebar";
import { useMutation } from "convex/react";
import { optimistic } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { SidebarLink } from "./sidebar-link";

const dropFavorite = optimistic<{ id: string }>((store, { id }) => {
  const favorites = store.getQuery(api.memberFavorites.listMine, {});
  if (favorites)
    store.setQuery(
      api.memberFavorites.listMine,
      {},
      favorites.filter(({ _id }) => _id !== id),
    );
});

/** The loans that the member has starred. */
export function FavoritesSidebarItem() {
  const favorites = useFastQuery(api.memberFavorites.listMine);
  const remove = useMutation(api.memberFavorites.remove).withOptimisticUpdate(dropFavorite);
  return favorites.map(({ _id, appIdentifier, email, name }) =>
    // Without its key a loan can't be opened.
    appIdentifier ? (
      <SidebarLink
        key={_id}
        href={`/loans/${appIdentifier}`}
        label={name}
        isActive={false}
        icon={
          <Avatar color={colorOf(email)} className="size-4">
            <AvatarFallback>{getInitials(name)}</AvatarFallback>
          </Avatar>
        }
      >
        <SidebarMenuAction
          showOnHover
          aria-label={`Remove ${name} from favorites`}
          onClick={(event) => {
            event.preventDefault();
            event.stopPropagation();
            // A refused removal brings the row back by itself.
            remove({ id: _id }).catch(() => {});
          }}
        >
          <Trash />
        </SidebarMenuAction>
      </SidebarLink>
    ) : null,
  );
}
