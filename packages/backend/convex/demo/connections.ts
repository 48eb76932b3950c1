import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { seal } from "../lib/files/seal";
import type { Demo } from "./steps";

type Config = Doc<"orgConnections">["config"];

/** The services that the company works with, with invented logins. */
export async function addDemoConnections(ctx: MutationCtx, { orgId, members, now }: Demo): Promise<void> {
  const connect = async (config: Config) => {
    const known = await ctx.db
      .query("orgConnections")
      .withIndex("by_orgId_config_kind", (q) => q.eq("orgId", orgId).eq("config.kind", config.kind))
      .first();
    return known?._id ?? ctx.db.insert("orgConnections", { orgId, config, status: "healthy", updatedAt: now });
  };
  const password = () => seal("tallow-and-wick", orgId);
  await connect({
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
  await connect({
    category: "aus",
    kind: "freddie-mac",
    role: "MortgageBroker",
    username: "tallowbridge-lpa",
    password: password(),
    tpoNumber: "118204",
  });
  const usual = await connect({
    category: "credit",
    kind: "meridianlink",
    accountId: "tallowbridge",
    passwordEncrypted: password(),
    credentialMode: "organization",
    softPullCredentials: true,
    defaultProvider: true,
  });
  // Nobody has entered a login of their own here yet.
  await connect({ category: "credit", kind: "factual-data-cbc", credentialMode: "user" });
  const nora = members.get("nora");
  if (nora)
    await ctx.db.insert("creditCredentials", {
      orgId,
      connectionId: usual,
      membershipId: nora._id,
      purpose: "softPull",
      username: "nora.castellan",
      passwordSealed: password(),
    });
}
