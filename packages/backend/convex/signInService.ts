import { literals } from "convex-helpers/validators";
import { v } from "convex/values";
import { internalAction } from "./_generated/server";

/** Names that are edited here belong to the sign-in service as well: it shows them in its own lists and mails. */
export const rename = internalAction({
  args: { table: literals("user", "organization"), id: v.string(), name: v.string() },
  handler: async (_ctx, change) => {
    const { VELTO_WEB_ORIGIN: origin, VELTO_ADMIN_KEY: key } = process.env;
    if (!origin || !key) return;
    const response = await fetch(`${origin}/api/internal/names`, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Convex ${key}` },
      body: JSON.stringify(change),
    });
    if (!response.ok) throw new Error(`The sign-in service refused a name with status ${response.status}.`);
  },
});
