import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { checkLoginLength, connectionOfKind, saveConnection } from "./lib/connections/connections";
import { openUnderwritingLogin } from "./lib/connections/underwritingLogins";
import { fail, failGone } from "./lib/errors";
import { seal } from "./lib/files/seal";
import { internalMutation, internalQuery, memberAction } from "./lib/functions";
import { type SponsoringLender, type UnderwritingLogin, underwritingAgency } from "./partners/underwriting";

type FannieMaeConfig = Extract<Doc<"orgConnections">["config"], { kind: "fannie-mae" }>;

const vOrg = { orgId: v.id("organizations") };

interface OwnConnection {
  orgId: Id<"organizations">;
  /** The connection that the page shows. */
  connectionId?: Id<"orgConnections">;
}

async function ownConnection(ctx: QueryCtx, { orgId, connectionId }: OwnConnection): Promise<FannieMaeConfig | null> {
  const shown = connectionId && (await ctx.db.get(connectionId));
  if (connectionId && shown?.orgId !== orgId) failGone();
  if (shown && shown.config.kind !== "fannie-mae") fail("This connection belongs to another service.");
  return ((await connectionOfKind(ctx, orgId, "fannie-mae"))?.config ?? null) as FannieMaeConfig | null;
}

/** Tests the login first: a refused one leaves the connection as it was. */
export const connect = memberAction({
  right: "manage",
  args: {
    connectionId: v.optional(v.id("orgConnections")),
    username: v.string(),
    password: v.string(),
    institutionId: v.optional(v.string()),
  },
  handler: async (ctx, { connectionId, password, ...login }): Promise<null> => {
    if (!login.username) fail("Enter your username.");
    if (!password) fail("Enter your password.");
    checkLoginLength(password, ...Object.values(login));
    const { _id: orgId } = ctx.caller.organization;
    await ctx.runQuery(internal.fannieMaeNode.find, { orgId, connectionId });
    await underwritingAgency().testLogin("fannie-mae", { ...login, password });
    const passwordEncrypted = seal(password, orgId);
    await ctx.runMutation(internal.fannieMaeNode.keep, { orgId, ...login, passwordEncrypted });
    return null;
  },
});

export const find = internalQuery({
  args: { ...vOrg, connectionId: v.optional(v.id("orgConnections")) },
  handler: (ctx, named) => ownConnection(ctx, named),
});

export const keep = internalMutation({
  args: {
    ...vOrg,
    username: v.string(),
    passwordEncrypted: v.string(),
    institutionId: v.optional(v.string()),
  },
  handler: async (ctx, { orgId, ...login }) => {
    const known = await ownConnection(ctx, { orgId });
    // Another login has other sponsoring lenders.
    const lenders = known?.username === login.username ? known.lenders : undefined;
    const config = { category: "aus", kind: "fannie-mae", ...login, lenders } as const;
    await saveConnection(ctx, orgId, { config, status: "healthy" });
  },
});

/** Fetches the lenders who sponsor the stored login, and stores them with it. */
export const syncLenders = memberAction({
  right: "manage",
  args: { connectionId: v.id("orgConnections") },
  handler: async (ctx, { connectionId }): Promise<SponsoringLender[]> => {
    const { _id: orgId } = ctx.caller.organization;
    const config: FannieMaeConfig | null = await ctx.runQuery(internal.fannieMaeNode.find, { orgId, connectionId });
    if (!config) fail("Connect Fannie Mae first.");
    const lenders = await underwritingAgency().lenders(openUnderwritingLogin(config, orgId) as UnderwritingLogin);
    await ctx.runMutation(internal.fannieMaeNode.keepLenders, { orgId, username: config.username, lenders });
    return lenders;
  },
});

export const keepLenders = internalMutation({
  args: {
    ...vOrg,
    username: v.string(),
    lenders: v.array(v.object({ institutionId: v.string(), name: v.string() })),
  },
  handler: async (ctx, { orgId, username, lenders }) => {
    const connection = await connectionOfKind(ctx, orgId, "fannie-mae");
    const config = connection?.config as FannieMaeConfig | undefined;
    if (!connection || config?.username !== username) fail("The login has changed meanwhile. Sync its lenders again.");
    await ctx.db.patch(connection._id, { config: { ...config, lenders }, updatedAt: Date.now() });
  },
});
