import type { Id } from "../_generated/dataModel";
import { sourceScope } from "../lib/loan/loanCounts";
import { changeRows } from "./migration";

/** Each new loan changed the row of its source, and met there whoever else had one. */
export const countSources = changeRows("leadProviders", async ({ _id, loanCount }, ctx) => {
  if (typeof loanCount !== "number") return null;
  const scope = sourceScope(_id as Id<"leadProviders">);
  await ctx.db.insert("loanCounts", { scope, all: loanCount, qualified: 0, inProcess: 0 });
  return { loanCount: undefined };
});
