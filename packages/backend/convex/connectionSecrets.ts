import { v } from "convex/values";
import { checkLoginLength, openSealed } from "./lib/connections/connections";
import { seal as sealFor } from "./lib/files/seal";
import { memberAction } from "./lib/functions";
import { encompass } from "./partners/encompass";
import { feeService } from "./partners/lodestar";

// Seals a secret that an administrator has typed: only connections of this organization can use it.

export const seal = memberAction({
  right: "manage",
  args: { secret: v.string() },
  handler: async (ctx, { secret }) => {
    checkLoginLength(secret);
    return sealFor(secret, ctx.caller.organization._id);
  },
});

/** Fails with a sentence when Encompass refuses the login. */
export const testEncompass = memberAction({
  right: "manage",
  args: {
    clientId: v.string(),
    clientSecret: v.string(),
    instanceId: v.string(),
    username: v.string(),
    password: v.string(),
  },
  handler: async (ctx, login) => {
    checkLoginLength(...Object.values(login));
    await encompass().testLogin(login);
    const { _id: orgId } = ctx.caller.organization;
    return {
      clientSecretEncrypted: sealFor(login.clientSecret, orgId),
      passwordEncrypted: sealFor(login.password, orgId),
    };
  },
});

/** Tests the login for LodeStar, whose secret is sealed already. */
export const testLodestar = memberAction({
  right: "manage",
  args: { username: v.string(), passwordEncrypted: v.string() },
  handler: async (ctx, { username, passwordEncrypted }): Promise<null> => {
    checkLoginLength(username);
    const { _id: orgId } = ctx.caller.organization;
    await feeService().testLogin({ username, password: openSealed(passwordEncrypted, orgId) });
    return null;
  },
});
