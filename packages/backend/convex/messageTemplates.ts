import { holdsTyped } from "@velto/utils/search-text";
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { memberQuery } from "./lib/functions";
import { onePage, pageWhere } from "./lib/paging";

/** The member's saved texts, by name. */
export const listMine = memberQuery({
  right: "staff",
  otherwise: onePage([]),
  args: { searchQuery: v.optional(v.string()), paginationOpts: paginationOptsValidator },
  handler: async ({ db, caller }, { searchQuery = "", paginationOpts }) => {
    const mine = db
      .query("messageTemplates")
      .withIndex("by_membershipId_name", (q) => q.eq("membershipId", caller.membership._id));
    const result = searchQuery.trim()
      ? await pageWhere(mine, ({ name, bodyText }) => holdsTyped([name, bodyText], searchQuery), paginationOpts)
      : await mine.paginate(paginationOpts);
    return { ...result, page: result.page.map(({ _id, name, bodyText }) => ({ _id, name, bodyText })) };
  },
});
