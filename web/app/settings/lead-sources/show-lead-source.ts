import { api } from "@velto/backend/convex/_generated/api";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";

type NewSource = FunctionArgs<typeof api.leadProviders.create>;
type Change = FunctionArgs<typeof api.leadProviders.update>;

/** Shows the new source first, unless the list holds its slug already: then the backend decides. */
export function showNewSource(store: OptimisticLocalStore, source: NewSource): void {
  const list = store.getQuery(api.leadProviders.list, {});
  if (!list || list.some(({ slug }) => slug === source.slug)) return;
  const now = Date.now();
  const row = {
    ...source,
    _id: crypto.randomUUID(),
    _creationTime: now,
    updatedAt: now,
    orgId: "",
    percent: 100,
    requireApiKey: false,
    isKeyUnused: false,
    saveLongFormData: false,
  } as unknown as (typeof list)[number];
  store.setQuery(api.leadProviders.list, {}, [row, ...list]);
}

export function showSourceChange(store: OptimisticLocalStore, { id, update }: Change): void {
  for (const { args, value } of store.getAllQueries(api.leadProviders.getBySlug)) {
    if (value?.leadProvider._id !== id) continue;
    store.setQuery(api.leadProviders.getBySlug, args, { ...value, leadProvider: { ...value.leadProvider, ...update } });
  }
  const list = store.getQuery(api.leadProviders.list, {});
  if (list)
    store.setQuery(
      api.leadProviders.list,
      {},
      list.map((row) => (row._id === id ? { ...row, ...update } : row)),
    );
}
