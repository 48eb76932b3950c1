import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionReturnType } from "convex/server";
import { recordPatcher, within } from "./record-patcher";

type Favorite = FunctionReturnType<typeof api.memberFavorites.listMine>[number];

/** Changes a starred loan wherever the member's favorites are shown. */
export const patchFavorite = recordPatcher<{ _id: string }>(within(api.memberFavorites.listMine));

/** Shows a star before it is stored, below the earlier ones. */
export function showNewFavorite(
  store: OptimisticLocalStore,
  favorite: Pick<Favorite, "appId" | "appIdentifier" | "email" | "name"> & { _id: string; orgId: string },
): void {
  const favorites = store.getQuery(api.memberFavorites.listMine, {});
  const row = { ...favorite, _creationTime: Date.now(), membershipId: "" } as Favorite;
  if (favorites) store.setQuery(api.memberFavorites.listMine, {}, [...favorites, row]);
}
