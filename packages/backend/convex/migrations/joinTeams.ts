import { joinOnlyTeam } from "../lib/organization/mirrorRows";
import { changeRows } from "./migration";

/** Who joined a company before its people came into its team by themselves. */
export const joinTeams = changeRows("organizationMemberships", async ({ _id, orgId, role, isRemoved }, ctx) => {
  if (!isRemoved && role !== "borrower") await joinOnlyTeam(ctx, orgId!, _id!);
  return null;
});
