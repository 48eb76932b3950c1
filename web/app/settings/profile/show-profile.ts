import { api } from "@velto/backend/convex/_generated/api";
import type { FunctionArgs } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";

export type Profile = FunctionArgs<typeof api.userProfiles.update>;

/** Shows the member's name and title in the frame and on other pages, too. */
export const showProfile = optimistic<Profile>((store, changed) => {
  const { fullName, title, username } = changed;
  const profile = store.getQuery(api.userProfiles.get, {});
  if (profile) store.setQuery(api.userProfiles.get, {}, { ...profile, ...changed });

  const self = store.getQuery(api.organizationMemberships.getSelf, {});
  if (self) {
    const [firstName = "", ...others] = fullName?.split(/\s+/).filter(Boolean) ?? [];
    store.setQuery(
      api.organizationMemberships.getSelf,
      {},
      {
        ...self,
        user: {
          ...self.user,
          ...(fullName !== undefined && { firstName, lastName: others.join(" ") }),
          ...(username !== undefined && { username }),
        },
        ...(fullName !== undefined && { fullName }),
        ...(title !== undefined && { publicMetadata: { ...self.publicMetadata, title } }),
      },
    );
  }

  const user = store.getQuery(api.auth.getCurrentUser, {});
  if (user && fullName !== undefined) store.setQuery(api.auth.getCurrentUser, {}, { ...user, name: fullName });
});
