import type { Id, TableNames } from "../_generated/dataModel";
import { keyChange, sealedAnew } from "../lib/files/seal";
import { changeRows, type Migration } from "./migration";

/** The tables with sealed texts. */
const TABLES = ["loanPeople", "rawLeadPayloads", "orgConnections", "creditCredentials"] as const satisfies TableNames[];

/**
 * Seals stored texts again after SEAL_KEY was replaced. Named after both keys, so that the next change of keys runs it
 * again.
 */
export function sealAnew(): Record<string, Migration> {
  const name = keyChange();
  if (!name) return {};
  return Object.fromEntries(
    TABLES.map((table) => [
      `${name} ${table}`,
      changeRows(table, ({ _id, _creationTime, ...row }) => {
        const changed = anew(row, row.orgId as Id<"organizations">) as typeof row;
        return changed === row ? null : changed;
      }),
    ]),
  );
}

/** Returns the same value where nothing in it was sealed with the earlier key. */
function anew(value: unknown, orgId: Id<"organizations">): unknown {
  if (typeof value === "string") return sealedAnew(value, orgId) ?? value;
  if (typeof value !== "object" || value === null || Array.isArray(value)) return value;
  const entries = Object.entries(value).map(([name, member]) => [name, member, anew(member, orgId)] as const);
  return entries.some(([, before, after]) => before !== after)
    ? Object.fromEntries(entries.map(([name, , after]) => [name, after]))
    : value;
}
