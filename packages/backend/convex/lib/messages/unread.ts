import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

type Item = Doc<"inboxItems">;
type MemberId = Id<"organizationMemberships">;

const isCounted = (item: Item | null): boolean => item !== null && item.isUnread && !item.archived;

const storedCount = ({ db }: QueryCtx, membershipId: MemberId) =>
  db
    .query("inboxCounts")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .unique();

/** Of members who have no total yet. Long letters are read whole, and a hosted deployment reads 16 MB at once. */
const MOST_COUNTED = 2000;

async function countAll({ db }: QueryCtx, membershipId: MemberId): Promise<number> {
  const unread = await db
    .query("inboxItems")
    .withIndex("by_membershipId_archived_isUnread_activityAt", (q) =>
      q.eq("membershipId", membershipId).eq("archived", false).eq("isUnread", true),
    )
    .take(MOST_COUNTED);
  return unread.length;
}

/**
 * Shown on every screen. A member who reads letters elsewhere has thousands of unread ones: too many to count each
 * time.
 */
export const unreadCountOf = async (ctx: QueryCtx, membershipId: MemberId): Promise<number> =>
  (await storedCount(ctx, membershipId))?.unread ?? countAll(ctx, membershipId);

/** Collects what changes make of members' totals, so that each is written once. */
export class UnreadCounting {
  private readonly changes = new Map<MemberId, number>();

  change(before: Item | null, after: Item | null): void {
    const { membershipId } = (after ?? before)!;
    const change = Number(isCounted(after)) - Number(isCounted(before));
    if (change !== 0) this.changes.set(membershipId, (this.changes.get(membershipId) ?? 0) + change);
  }

  async store(ctx: MutationCtx): Promise<void> {
    for (const [membershipId, change] of this.changes) {
      const stored = await storedCount(ctx, membershipId);
      if (stored) {
        // A total of before may have begun too low. It is right again once everything has been read.
        await ctx.db.patch(stored._id, { unread: Math.max(0, stored.unread + change) });
        continue;
      }
      const unread = await countAll(ctx, membershipId);
      // Above this the count isn't known: a total that begins too low would stay wrong for ever.
      if (unread < MOST_COUNTED) await ctx.db.insert("inboxCounts", { membershipId, unread });
    }
  }
}
