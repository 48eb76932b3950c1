import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";

const SHOWN = 10;

export function showNewExport(
  store: OptimisticLocalStore,
  slug: string,
  request: FunctionArgs<typeof api.leadExports.create>,
): void {
  for (const { args, value } of store.getAllQueries(api.leadExports.listRecent)) {
    if (!value || args.leadProviderSlug !== slug) continue;
    const row = { ...request, _id: crypto.randomUUID(), _creationTime: Date.now(), rowCount: 0, status: "pending" };
    store.setQuery(
      api.leadExports.listRecent,
      args,
      [row as unknown as (typeof value)[number], ...value].slice(0, SHOWN),
    );
  }
}
