import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalAction, internalQuery, type MutationCtx } from "./_generated/server";
import { organizationByAuthId, userByAuthId } from "./lib/mirrorRows";

const vRow = { table: literals("user", "organization"), id: v.string() };

/** Names are saved with every keystroke. Only the one that stays for a moment leaves. */
const SETTLED = 1000;

/** Names that are edited here belong to the sign-in service as well: it shows them in its own lists and mails. */
export async function passOnName(ctx: MutationCtx, table: "user" | "organization", id: string, name: string) {
  if (name.trim()) await ctx.scheduler.runAfter(SETTLED, internal.signInService.rename, { table, id, name });
}

export const currentName = internalQuery({
  args: vRow,
  handler: async (ctx, { table, id }) =>
    table === "user" ? (await userByAuthId(ctx, id))?.fullName : (await organizationByAuthId(ctx, id))?.name,
});

export const rename = internalAction({
  args: { ...vRow, name: v.string() },
  handler: async (ctx, { name, ...row }): Promise<null> => {
    const { VELTO_WEB_ORIGIN: origin, VELTO_ADMIN_KEY: key } = process.env;
    if (!origin || !key) return null;
    if ((await ctx.runQuery(internal.signInService.currentName, row)) !== name) return null;
    const response = await fetch(`${origin}/api/internal/names`, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Convex ${key}` },
      body: JSON.stringify({ ...row, name }),
    });
    if (!response.ok) throw new Error(`The sign-in service refused a name with status ${response.status}.`);
    return null;
  },
});
