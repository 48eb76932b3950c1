import { creditAgencyOf } from "@velto/definitions/integrations/catalog";
import { DIRECT_CREDIT_VENDORS } from "@velto/definitions/integrations/credit-agencies";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { type Caller, requireRight } from "../caller";
import { fail } from "../errors";
import { ownRow } from "../rows";
import { creditConnections, type CreditConnection, isCredit, ownLoginsAt } from "./creditLogins";

/** Agencies that an administrator can have an account with. */
const WITH_ADMIN: readonly string[] = Object.values(DIRECT_CREDIT_VENDORS).map((vendor) => vendor.integrationSlug);
export const offersAdminLogin = (kind: string) => WITH_ADMIN.includes(kind);

/**
 * Orders go to one agency by default. Without one nobody could order: the first agency that is switched on becomes it, and
 * hands it on when it is switched off.
 */
async function keepDefault(ctx: MutationCtx, orgId: Id<"organizations">): Promise<void> {
  const enabled = await creditConnections(ctx, orgId);
  const [first] = enabled;
  if (!first || enabled.some(({ config }) => config.defaultProvider)) return;
  await ctx.db.patch(first._id, { config: { ...first.config, defaultProvider: true } });
}

export async function switchCreditAgency(
  ctx: MutationCtx,
  { _id, orgId, config }: CreditConnection,
  isOn: boolean,
): Promise<void> {
  await ctx.db.patch(_id, {
    config: isOn ? config : { ...config, defaultProvider: false },
    status: isOn ? "healthy" : "disabled",
    updatedAt: Date.now(),
  });
  await keepDefault(ctx, orgId);
}

/** The connection that takes a login for this purpose, or the reason why none does. */
export async function connectionFor(
  ctx: QueryCtx & { caller: Caller },
  connectionId: string,
  purpose: "user" | "softPull" | "organization" | "admin",
): Promise<CreditConnection> {
  const connection = await ownRow(ctx, "orgConnections", connectionId);
  if (!isCredit(connection)) fail("Choose a credit agency from the list.");
  const { kind } = connection.config;
  if (purpose === "organization" || purpose === "admin") {
    requireRight(ctx.caller, "manage");
    if (purpose === "admin" && !offersAdminLogin(kind))
      fail("Admin connections aren't available for this provider yet.");
  } else if (!ownLoginsAt(connection).includes(purpose)) {
    const name = creditAgencyOf(kind)?.displayName ?? "This agency";
    fail(`${name} no longer takes logins of members. Ask an administrator.`);
  }
  return connection;
}
