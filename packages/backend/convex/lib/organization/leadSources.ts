import { bytesToHex, utf8ToBytes } from "@noble/ciphers/utils.js";
import { sha256 } from "@noble/hashes/sha2.js";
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

/** Of its API key only this is kept. */
export const keyHash = (key: string): string => bytesToHex(sha256(utf8ToBytes(key)));

export const newKey = (): string => bytesToHex(crypto.getRandomValues(new Uint8Array(24)));
