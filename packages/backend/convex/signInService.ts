import { LONGEST } from "@velto/definitions/limits";
import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { fail } from "./lib/errors";
import { askWebService } from "./lib/webService";
import { internal } from "./_generated/api";
import type { MutationCtx } from "./_generated/server";
import { organizationByAuthId, userByAuthId } from "./lib/organization/mirrorRows";
import { internalAction, internalQuery } from "./lib/functions";

const vRow = { table: literals("user", "organization"), id: v.string() };

/** Names are saved with every keystroke. Only the one that stays for a moment leaves. */
const SETTLED = 1000;
/** Until the next try when the service isn't there. */
const AWAY = 60_000;

/** Names that are edited here belong to the sign-in service as well: it shows them in its own lists and mails. */
export async function passOnName(ctx: MutationCtx, table: "user" | "organization", id: string, name: string) {
  if (name.length > LONGEST.name) fail(`Use at most ${LONGEST.name} characters.`);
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
    const current = (): Promise<string | null> => ctx.runQuery(internal.signInService.currentName, row);
    if ((await current()) !== name) return null;
    let sent: string | null = null;
    let next: string | null = name;
    // A slow answer may have been overtaken by that of a later name: what is typed here last must also arrive last.
    while (next?.trim() && next !== sent) {
      if (!(await send({ ...row, name: next }))) {
        await ctx.scheduler.runAfter(AWAY, internal.signInService.rename, { ...row, name: next });
        return null;
      }
      sent = next;
      next = await current();
    }
    return null;
  },
});

/** Nobody gets in while the service can't be reached from here: its keys say who is who. */
export const isReached = internalAction({
  args: {},
  handler: async (): Promise<boolean> => (await askWebService("reached", {})) === "done",
});

/** Whether the service has heard of it. A name that it refuses is no better at another time. */
async function send(change: { table: string; id: string; name: string }): Promise<boolean> {
  const answer = await askWebService("names", change);
  if (answer === "refused") throw new Error("The sign-in service refused a name.");
  return answer === "done";
}
