import { defineTable } from "convex/server";
import { v } from "convex/values";

export const migrationTables = {
  /** How far each change of stored rows has come here. */
  migrations: defineTable({ name: v.string(), cursor: v.union(v.string(), v.null()), isDone: v.boolean() }).index(
    "by_name",
    ["name"],
  ),
};
