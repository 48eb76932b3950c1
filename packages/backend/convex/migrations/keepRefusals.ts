import { changeRows } from "./migration";

/** What somebody refused once stood with one contact. It belongs to the number or address from which it was said. */
export const keepRefusals = changeRows("contacts", async (row, { db }) => {
  const { _creationTime: at = 0, orgId, optOutText: words, optOutFrom, phone, email } = row;
  if (typeof words !== "string" || !orgId) return null;
  const ways = (typeof optOutFrom === "string" ? [optOutFrom] : [phone, email]).flatMap((way) => way || []);
  for (const way of new Set(ways))
    for (const what of ["automatic", "texts"] as const) {
      const known = await db
        .query("refusals")
        .withIndex("by_orgId_way", (q) => q.eq("orgId", orgId).eq("way", way))
        .collect();
      if (!known.some((one) => one.what === what)) await db.insert("refusals", { orgId, way, what, words, at });
    }
  return { optOutText: undefined, optOutFrom: undefined };
});
