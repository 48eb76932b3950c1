import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";

export type OrganizationUpdate = FunctionArgs<typeof api.organizations.updateMine>;

export function showOrganization(store: OptimisticLocalStore, { update }: OrganizationUpdate): void {
  const shown = store.getQuery(api.organizations.getMine, {});
  if (shown) store.setQuery(api.organizations.getMine, {}, { ...shown, ...update });
}
