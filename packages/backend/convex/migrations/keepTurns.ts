import { changeRows } from "./migration";

/** Of the officers that had got leads only the last one was known. */
export const keepTurns = changeRows("leadIntakes", ({ lastOfficerId, servedOfficerIds = [] }) =>
  lastOfficerId ? { lastOfficerId: undefined, servedOfficerIds: [...servedOfficerIds, lastOfficerId] } : null,
);
