import { defineTable } from "convex/server";
import { v } from "convex/values";
import { vOrgId } from "./shared";

export const migrationTables = {
  /** How far each change of stored rows has come here. */
  migrations: defineTable({ name: v.string(), cursor: v.union(v.string(), v.null()), isDone: v.boolean() }),

  /** The demo data that an organisation has, by feature. */
  demoSteps: defineTable({ orgId: vOrgId, name: v.string() }).index("by_orgId_name", ["orgId", "name"]),
};
