import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { unseal } from "../files/seal";
import type { AgencyLogin } from "../../partners/credit";

type Connection = Doc<"orgConnections">;
type CreditConfig = Extract<Connection["config"], { category: "credit" }>;
export type CreditConnection = Connection & { config: CreditConfig };

/** The credit agencies that the organisation has switched on. */
export async function creditConnections(ctx: QueryCtx, orgId: Id<"organizations">): Promise<CreditConnection[]> {
  const connections = await ctx.db
    .query("orgConnections")
    .withIndex("by_orgId_config_kind", (q) => q.eq("orgId", orgId))
    .collect();
  return connections.filter(
    (connection): connection is CreditConnection =>
      connection.config.category === "credit" && connection.status === "healthy",
  );
}

export interface SealedLogin {
  username: string;
  passwordSealed: string;
}

/** What the agency knows a member by: the organisation's login or the member's own. */
export async function agencyLogin(
  ctx: QueryCtx,
  { _id, config }: CreditConnection,
  membershipId: Id<"organizationMemberships">,
  { softPull }: { softPull: boolean },
): Promise<SealedLogin | null> {
  const { credentialMode = "user", accountId, passwordEncrypted } = config;
  if (!softPull && credentialMode === "organization")
    return accountId && passwordEncrypted ? { username: accountId, passwordSealed: passwordEncrypted } : null;
  if (softPull && !config.softPullCredentials) return null;
  return ctx.db
    .query("creditCredentials")
    .withIndex("by_connectionId_membershipId_purpose", (q) =>
      q
        .eq("connectionId", _id)
        .eq("membershipId", membershipId)
        .eq("purpose", softPull ? "softPull" : "user"),
    )
    .unique();
}

export const openLogin = ({ username, passwordSealed }: SealedLogin, orgId: Id<"organizations">): AgencyLogin => ({
  username,
  password: unseal(passwordSealed, orgId),
});
