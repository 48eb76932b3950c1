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

/** Names are saved with every keystroke; only one that has stayed for a second is passed on. */
const SETTLED = 1000;
/** The pause before another try when the service can't be reached. */
const AWAY = 60_000;

/** Passes an edited name on to the sign-in service, which shows it in its own lists and mails. */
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
    // Sends names one after the other: a slow request for an earlier name must not arrive after a later one.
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

/** Whether this backend can reach the sign-in service. Without its keys nobody can sign in. */
export const isReached = internalAction({
  args: {},
  handler: async (): Promise<boolean> => (await askWebService("reached", {})) === "done",
});

/** Whether the service has received the name. One that it refuses isn't sent again. */
async function send(change: { table: string; id: string; name: string }): Promise<boolean> {
  const answer = await askWebService("names", change);
  if (answer === "refused") throw new Error("The sign-in service refused a name.");
  return answer === "done";
}
