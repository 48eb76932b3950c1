import { changeRows } from "./migration";

/**
 * Data of a version that didn't watch over absences may be a copy. Then nobody knows what has left since the latest of its
 * sequences began.
 */
export const noticeAge = changeRows("sequenceRuns", async ({ _creationTime: at = 0 }, { db }) => {
  const watch = await db.query("watch").first();
  if (!watch) await db.insert("watch", { at, isCopy: true });
  else if (watch.isCopy && watch.at < at) await db.patch(watch._id, { at });
  return null;
});
