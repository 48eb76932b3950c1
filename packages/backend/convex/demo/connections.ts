import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { connectionOfKind, saveConnection } from "../lib/connections/connections";
import { seal } from "../lib/files/seal";
import type { Demo } from "./people";

type Config = Doc<"orgConnections">["config"];

/** Adds a connection, unless the company has it already. */
export async function connect(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  config: Config,
): Promise<Id<"orgConnections">> {
  const known = await connectionOfKind(ctx, orgId, config.kind);
  return known?._id ?? saveConnection(ctx, orgId, { config, status: "healthy" });
}

/** The services that the company works with, with invented logins. */
export async function addDemoConnections(ctx: MutationCtx, { orgId, members }: Demo): Promise<void> {
  const password = () => seal("tallow-and-wick", orgId);
  await connect(ctx, orgId, {
    category: "aus",
    kind: "fannie-mae",
    username: "tallowbridge-du",
    passwordEncrypted: password(),
    institutionId: "260118",
    lenders: [
      { institutionId: "260118", name: "Tallowbridge Home Loans" },
      { institutionId: "260533", name: "Harborlight Wholesale" },
    ],
  });
  await connect(ctx, orgId, {
    category: "aus",
    kind: "freddie-mac",
    role: "MortgageBroker",
    username: "tallowbridge-lpa",
    password: password(),
    tpoNumber: "1182047",
  });
  await connect(ctx, orgId, {
    category: "credit",
    kind: "meridianlink",
    accountId: "tallowbridge",
    passwordEncrypted: password(),
    credentialMode: "organization",
    defaultProvider: true,
  });
  const own = {
    category: "credit",
    kind: "factual-data-cbc",
    credentialMode: "user",
    softPullCredentials: true,
  } as const;
  const connectionId = await connect(ctx, orgId, own);
  // Nora has entered no login of her own here yet.
  const caleb = members.get("caleb");
  if (caleb)
    await ctx.db.insert("creditCredentials", {
      orgId,
      connectionId,
      membershipId: caleb._id,
      purpose: "user",
      username: "caleb.ostrander",
      passwordSealed: password(),
    });
}

/** Services that verify what borrowers say, members' own accounts, and the small company's credit agency. */
export async function addDemoAccounts(ctx: MutationCtx, { orgId, members, now }: Demo): Promise<void> {
  for (const kind of ["plaid", "truv"]) await connect(ctx, orgId, { category: "verification", kind });
  for (const [name, { _id: membershipId, userId }] of members) {
    const username = (await ctx.db.get(userId))?.email ?? "";
    const account = { orgId, membershipId, username, updatedAt: now };
    await ctx.db.insert("accountConnections", { ...account, accountType: "GOOGLE_OAUTH", status: "OK" });
    if (name === "nora")
      await ctx.db.insert("accountConnections", { ...account, accountType: "OUTLOOK", status: "CREDENTIALS" });
  }
  const other = await ctx.db
    .query("organizations")
    .withIndex("by_slug", (q) => q.eq("slug", "osprey-hollow"))
    .first();
  if (other)
    await connect(ctx, other._id, {
      category: "credit",
      kind: "advantage-credit-bureau",
      accountId: "osprey-hollow",
      passwordEncrypted: seal("tallow-and-wick", other._id),
      defaultProvider: true,
    });
}
