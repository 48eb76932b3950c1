import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { SidebarMenuAction } from "@velto/ui/components/sidebar";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { getInitials } from "@/lib/names/initials";
import { colorOfPerson } from "@/lib/names/member-color";
import { patchFavorite } from "@/lib/records/favorites";
import { SidebarLink } from "./sidebar-link";

/** The loans that the member has starred. */
export function FavoritesSidebarItem() {
  const favorites = useFastQuery(api.memberFavorites.listMine);
  const remove = useSave(api.memberFavorites.remove, {
    // A favorite that couldn't be removed shows in the list again.
    onFailure: () => {},
    show: (store, { id }) => patchFavorite(store, id, null),
  });
  return favorites.map(({ _id, appId, appIdentifier, email, name }) =>
    // Without its key a loan can't be opened.
    appIdentifier ? (
      <SidebarLink
        key={_id}
        href={`/loans/${appIdentifier}`}
        label={name}
        isActive={false}
        icon={
          <Avatar color={colorOfPerson({ email, id: name })} className="size-4">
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
            void remove({ id: _id, appId });
          }}
        >
          <Trash />
        </SidebarMenuAction>
      </SidebarLink>
    ) : null,
  );
}
