import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { writeToAdministrators } from "../messages/writeToAdministrators";
import { connectionOfKind } from "./connections";

const NAMES = { arive: "ARIVE", encompass: "Encompass", lodestar: "LodeStar" } as const;

/** The connection shows it until its login is taken again, and administrators get one letter. */
export async function noteRefusedLogin(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  kind: keyof typeof NAMES,
): Promise<void> {
  const connection = await connectionOfKind(ctx, orgId, kind);
  if (connection?.status !== "healthy" || connection.loginRefusedAt) return;
  const loginRefusedAt = Date.now();
  await ctx.db.patch(connection._id, { loginRefusedAt });
  const name = NAMES[kind];
  await writeToAdministrators(ctx, orgId, {
    about: `refused-${connection._id}-${loginRefusedAt}`,
    subject: `${name} refuses your company's login`,
    text: `Nothing reaches ${name} from Velto until somebody enters the login anew: Settings, Integrations, ${name}.\n`,
  });
}

/** The other side may have let the same login in again. */
export async function noteTakenLogin(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  kind: keyof typeof NAMES,
): Promise<void> {
  const connection = await connectionOfKind(ctx, orgId, kind);
  if (connection?.loginRefusedAt) await ctx.db.patch(connection._id, { loginRefusedAt: undefined });
}
