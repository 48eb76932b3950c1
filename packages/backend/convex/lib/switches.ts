import { isRecord } from "@velto/utils/is-record";
import { titleWords } from "@velto/utils/title";
import { ConvexError } from "convex/values";
import type { MemberMutationCtx } from "./functions";
import { NEWER, type Seen } from "./mergeChange";

type Fields = Record<string, unknown>;
interface Press {
  /** The switch's place in the record, such as "providerConfig.openai.enabled". */
  field: string;
  wanted: boolean;
  stored: unknown;
}

const placeOf = (part: string, name: string): string => (part ? `${part}.${name}` : name);

const valueAt = (fields: Fields, place: string): unknown =>
  place.split(".").reduce<unknown>((value, name) => (isRecord(value) ? value[name] : undefined), fields);

function pressesIn(change: object, stored: Fields, part = ""): Press[] {
  return Object.entries(change).flatMap(([name, wanted]: [string, unknown]) => {
    const field = placeOf(part, name);
    if (isRecord(wanted)) return pressesIn(wanted, (stored[name] ?? {}) as Fields, field);
    return typeof wanted === "boolean" ? [{ field, wanted, stored: stored[name] }] : [];
  });
}

const withoutFields = (change: object, omitted: ReadonlySet<string>, part = ""): Fields =>
  Object.fromEntries(
    Object.entries(change).flatMap(([name, value]: [string, unknown]) => {
      const field = placeOf(part, name);
      if (omitted.has(field)) return [];
      return [[name, isRecord(value) ? withoutFields(value, omitted, field) : value]];
    }),
  );

function tell({ field, stored }: Press): string {
  const name = field
    .split(".")
    .at(-1)!
    .replace(/^is|Enabled$/g, "");
  return `${name === "enabled" ? "It" : titleWords(name)} was switched ${stored ? "on" : "off"} meanwhile.`;
}

/**
 * An edit of switches as it is to be stored: the last press holds, by the time at which it was made. The value that its
 * writer saw can't tell which one that is, since a colleague may have pressed a switch twice. An older press is left
 * out, and its writer's page offers it again, as for other fields.
 */
export async function mergeSwitches<Change extends object>(
  { db, caller }: MemberMutationCtx,
  stored: { _id: string },
  change: Change,
  { seen, of }: { seen: Seen | undefined; of: string },
): Promise<Partial<Change>> {
  const now = Date.now();
  const at = seen?.newer === "replace" ? now : Math.min(seen?.at ?? now, now);
  const newer: Press[] = [];
  const untouched: string[] = [];
  for (const press of pressesIn(change, stored as unknown as Fields)) {
    const { field, wanted } = press;
    // Forms send all their switches along: this one wasn't pressed.
    if (seen && valueAt(seen.fields, field) === wanted) {
      untouched.push(field);
      continue;
    }
    const last = await db
      .query("switchPresses")
      .withIndex("by_record_field", (q) => q.eq("record", stored._id).eq("field", field))
      .unique();
    if (last && last.at > at) {
      if (press.stored !== wanted) newer.push(press);
    } else if (last) await db.patch(last._id, { at });
    else await db.insert("switchPresses", { orgId: caller.organization._id, record: stored._id, field, at });
  }
  if (newer.length > 0 && !seen?.newer) {
    const message = `${of}: ${newer.map(tell).join(" ")}`;
    throw new ConvexError({ code: NEWER, message, fields: newer.map(({ field }) => field) });
  }
  return withoutFields(change, new Set([...untouched, ...newer.map(({ field }) => field)])) as Partial<Change>;
}
