import { creditAgencyOf } from "@velto/definitions/integrations/catalog";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { AgencyLogin } from "../../partners/credit";
import { unseal } from "../files/seal";
import { type Connection, connectionsOf } from "./connections";
import { creditEnvironment } from "./environment";

export type CreditConfig = Extract<Connection["config"], { category: "credit" }>;
export type CreditConnection = Connection & { config: CreditConfig };

export const isCredit = (connection: Connection): connection is CreditConnection =>
  connection.config.category === "credit";

/** The credit agencies that the organisation has switched on, as the catalogue lists them. */
export async function creditConnections(ctx: QueryCtx, orgId: Id<"organizations">): Promise<CreditConnection[]> {
  const place = ({ config }: Connection) => creditAgencyOf(config.kind)?.place ?? Infinity;
  return (await connectionsOf(ctx, orgId))
    .filter(isCredit)
    .filter(({ status }) => status === "healthy")
    .sort((a, b) => (place(a) < place(b) ? -1 : 1));
}

/** Connections from before there was a choice have the organisation's login. */
export const credentialModeOf = ({ credentialMode, accountId }: CreditConfig): "user" | "organization" =>
  credentialMode ?? (accountId ? "organization" : "user");

export type CreditPurpose = Doc<"creditCredentials">["purpose"];

/** The logins that each member may have of their own at this agency. */
export function ownLoginsAt({ config, status }: CreditConnection): CreditPurpose[] {
  if (status !== "healthy" || credentialModeOf(config) !== "user") return [];
  return config.softPullCredentials ? ["user", "softPull"] : ["user"];
}

export const ownLogin = (
  ctx: QueryCtx,
  connectionId: Id<"orgConnections">,
  membershipId: Id<"organizationMemberships">,
  purpose: CreditPurpose,
): Promise<Doc<"creditCredentials"> | null> =>
  ctx.db
    .query("creditCredentials")
    .withIndex("by_connectionId_membershipId_purpose", (q) =>
      q.eq("connectionId", connectionId).eq("membershipId", membershipId).eq("purpose", purpose),
    )
    .unique();

export interface SealedLogin {
  username: string;
  /** Missing where the login is the environment's. */
  passwordSealed?: string;
}

/** What the agency knows a member by: the organisation's login or the member's own. */
export async function agencyLogin(
  ctx: QueryCtx,
  connection: CreditConnection,
  membershipId: Id<"organizationMemberships">,
  { softPull }: { softPull: boolean },
): Promise<SealedLogin | null> {
  const { _id, config } = connection;
  const environment = creditEnvironment();
  if (environment) return softPull ? null : { username: environment.username };
  if (!softPull && credentialModeOf(config) === "organization") {
    const { accountId: username, passwordEncrypted: passwordSealed } = config;
    return username && passwordSealed ? { username, passwordSealed } : null;
  }
  const purpose = softPull ? "softPull" : "user";
  return ownLoginsAt(connection).includes(purpose) ? ownLogin(ctx, _id, membershipId, purpose) : null;
}

export const openLogin = ({ username, passwordSealed }: SealedLogin, orgId: Id<"organizations">): AgencyLogin => ({
  username,
  password: passwordSealed === undefined ? (creditEnvironment()?.password ?? "") : unseal(passwordSealed, orgId),
});
