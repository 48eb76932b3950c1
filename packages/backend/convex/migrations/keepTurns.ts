import type { Id } from "../_generated/dataModel";
import { changeRows } from "./migration";

/** Of the officers that had got leads only the last one was known. */
export const keepTurns = changeRows("leadIntakes", ({ lastOfficerId }) =>
  lastOfficerId
    ? { lastOfficerId: undefined, servedOfficerIds: [lastOfficerId as Id<"organizationMemberships">] }
    : null,
);
