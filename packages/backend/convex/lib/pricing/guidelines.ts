import { type Infer, v } from "convex/values";
import type { Doc } from "../../_generated/dataModel";
import type { ActionCtx, MutationCtx, QueryCtx } from "../../_generated/server";
import { guidelinesPartner } from "../../partners/guidelines";
import { insertPublished, keepPublished, removePublished, vKeptFile } from "./publishedFiles";

export const vKeptGuidelines = v.object({ investorNmlsId: v.string(), file: vKeptFile });
type KeptGuidelines = Infer<typeof vKeptGuidelines>;

export const newestGuidelines = ({ db }: QueryCtx, investorNmlsId: string): Promise<Doc<"investorGuidelines"> | null> =>
  db
    .query("investorGuidelines")
    .withIndex("by_investorNmlsId", (q) => q.eq("investorNmlsId", investorNmlsId))
    .order("desc")
    .first();

export async function keepGuidelines(ctx: ActionCtx, investorNmlsId: string): Promise<KeptGuidelines> {
  return { investorNmlsId, file: await keepPublished(ctx, await guidelinesPartner().newestGuidelines(investorNmlsId)) };
}

/** Takes the place of the earlier document. */
export async function storeGuidelines(ctx: MutationCtx, { investorNmlsId, file }: KeptGuidelines): Promise<void> {
  const earlier = await newestGuidelines(ctx, investorNmlsId);
  const storageKey = await insertPublished(ctx, "guidelines", file);
  await ctx.db.insert("investorGuidelines", { investorNmlsId, storageKey, archive: { fileName: file.fileName } });
  if (!earlier) return;
  await removePublished(ctx, earlier.storageKey);
  await ctx.db.delete(earlier._id);
}
