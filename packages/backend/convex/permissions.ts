import { v } from "convex/values";
import { changePermissions, permissionsOf } from "./lib/engagement/permissions";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";
import { vSeen } from "./lib/mergeChange";

// Who wants to hear from us, and how. Members change it here, since people also say it on the phone.

const vAsked = { way: v.optional(v.string()), loanKey: v.optional(v.string()) };

export const get = memberQuery({
  right: "staff",
  otherwise: null,
  args: vAsked,
  handler: (ctx, asked) => permissionsOf(ctx, asked),
});

const vWanted = v.optional(v.boolean());

export const update = memberMutation({
  right: "staff",
  args: {
    ...vAsked,
    change: v.object({ automatic: vWanted, texts: vWanted, calls: vWanted, letters: vWanted }),
    words: v.string(),
    /** `refused`: when each refusal was said that the member saw. */
    seen: v.optional(vSeen),
  },
  handler: async (ctx, { change, words: given, seen, ...asked }) => {
    const words = given.trim();
    if (!words) fail("Say why.");
    await changePermissions(ctx, asked, { change, words, seen });
  },
});
