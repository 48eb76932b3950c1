import type { Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { NewRow } from "../rows";

type NewSource = Pick<NewRow<"leadProviders">, "orgId" | "name" | "slug" | "color"> & Partial<NewRow<"leadProviders">>;

/** A lead source that takes every lead until somebody restricts it. */
export function insertLeadSource(ctx: MutationCtx, source: NewSource): Promise<Id<"leadProviders">> {
  return ctx.db.insert("leadProviders", {
    percent: 100,
    requireApiKey: false,
    saveLongFormData: false,
    updatedAt: Date.now(),
    ...source,
  });
}

export function leadSourceBySlug(ctx: QueryCtx, orgId: Id<"organizations">, slug: string) {
  return ctx.db
    .query("leadProviders")
    .withIndex("by_orgId_slug", (q) => q.eq("orgId", orgId).eq("slug", slug))
    .unique();
}
