import { LONGEST } from "@velto/definitions/limits";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { isFromElsewhere, thisDeployment } from "../deployment";
import { fail } from "../errors";
import { seal, unseal } from "../files/seal";
import { without } from "../rows";

// The one place that reads and writes what an organisation connects: a row for each kind of service.

export type Connection = Doc<"orgConnections">;
export type ConnectionConfig = Connection["config"];
export type ConnectionStatus = Connection["status"];

/** Sealed where they are stored, and given to nobody. */
const SECRETS = ["password", "passwordEncrypted", "clientSecretEncrypted", "keyEncrypted"] as const;
type Secrets = { [Name in (typeof SECRETS)[number]]?: string };

export const connectionsOf = (ctx: QueryCtx, orgId: Id<"organizations">): Promise<Connection[]> =>
  ctx.db
    .query("orgConnections")
    .withIndex("by_orgId_config_kind", (q) => q.eq("orgId", orgId))
    .collect();

export const connectionOfKind = (ctx: QueryCtx, orgId: Id<"organizations">, kind: string): Promise<Connection | null> =>
  ctx.db
    .query("orgConnections")
    .withIndex("by_orgId_config_kind", (q) => q.eq("orgId", orgId).eq("config.kind", kind))
    .first();

/**
 * ARIVE is reached without any setting of the deployment: a copy of the data that is only tried out would send loans to
 * the real one.
 */
export const isResting = (connection: Connection): boolean =>
  connection.config.kind === "arive" && isFromElsewhere(connection);

/** As screens get it. */
export function shownConnection(row: Connection) {
  const { config, ...connection } = row;
  const shown: ConnectionConfig & Secrets = { ...config };
  for (const name of SECRETS) if (name in shown) shown[name] = "";
  return { ...without(connection, "adminLogin"), config: shown as ConnectionConfig, isResting: isResting(row) };
}

/** A text that a page got sealed and sends back to be stored. Those of another organisation open nowhere else. */
export function openSealed(text: string, orgId: Id<"organizations">): string {
  try {
    return unseal(text, orgId);
  } catch {
    fail("This secret can't be read. Type it again.");
  }
}

interface ConnectionToSave {
  config: ConnectionConfig;
  status: ConnectionStatus;
}

/** Takes the place of the row of this kind. An empty secret keeps the one that is stored. */
export async function saveConnection(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  { config, status }: ConnectionToSave,
): Promise<Id<"orgConnections">> {
  const known = await connectionOfKind(ctx, orgId, config.kind);
  const earlier: Secrets = known?.config ?? {};
  const kept: ConnectionConfig & Secrets = { ...config };
  for (const name of SECRETS) if (kept[name] === "" && earlier[name]) kept[name] = earlier[name];
  const row = {
    config: kept as ConnectionConfig,
    status,
    deployment: thisDeployment(),
    loginRefusedAt: undefined,
    updatedAt: Date.now(),
  };
  if (config.kind === "lodestar" && status === "healthy")
    await ctx.scheduler.runAfter(0, internal.feeQuotes.askForAll, { orgId, cursor: null });
  if (!known) return ctx.db.insert("orgConnections", { orgId, ...row });
  await ctx.db.patch(known._id, row);
  return known._id;
}

/** Its user name, password and keys, as they were typed. */
export function checkLoginLength(...texts: readonly string[]): void {
  if (texts.some((text) => text.length > LONGEST.credential)) fail("This login is too long.");
}

/** Empty where nothing was typed. */
export function sealIfTyped(secret: string | undefined, orgId: Id<"organizations">): string {
  if (secret) checkLoginLength(secret);
  return secret ? seal(secret, orgId) : "";
}
