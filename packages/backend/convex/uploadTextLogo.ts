import { v } from "convex/values";
import { confirmFile, issueFile } from "./lib/files/files";
import { memberMutation } from "./lib/functions";

export const generateUploadUrl = memberMutation({
  right: "manage",
  args: {},
  handler: (ctx) => issueFile(ctx, { purpose: "textLogo" }),
});

export const syncMetadata = memberMutation({
  right: "manage",
  args: { key: v.string() },
  handler: (ctx, { key }) => confirmFile(ctx, key, "textLogo"),
});
