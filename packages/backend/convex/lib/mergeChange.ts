import { dollarText } from "@velto/utils/money";
import { sameValue } from "@velto/utils/same-value";
import { present } from "@velto/utils/present";
import { splitTitle, title } from "@velto/utils/title";
import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";
import { fail } from "./errors";
import { wordsOf } from "./words";

/**
 * What the writer of an edit saw in the fields that it changes; null where a field was empty. Pages send it along by
 * themselves.
 */
export const vSeen = v.object({
  fields: v.record(v.string(), v.any()),
  /** Sent once a newer value was found: whether it stays. */
  newer: v.optional(literals("keep", "replace")),
});
export type Seen = Infer<typeof vSeen>;

/** By this code pages know that somebody else has changed a field since its writer saw it. */
const NEWER = "newer";

type Fields = Record<string, unknown>;

interface Merging<Change> {
  /** Fields whose members are changed one by one, such as an address; members of members as "draft.ytd". */
  parts?: readonly string[];
  /** Lists in which each entry is added or removed by itself, such as chosen stages. */
  lists?: readonly string[];
  /** Brings what was seen into the form in which `stored` and `change` are. */
  asStored?: (seen: Change) => object;
  /** How members read the name and the value of a field. Left out, the value is told as it is; null tells none. */
  tell?: (field: string, fields: Fields) => { name?: string; value?: string | null };
}

/** Another kind has other members: such a part is changed as a whole. */
const isOfOneKind = (...values: unknown[]) =>
  new Set(values.flatMap((value) => (isEmpty(value) ? [] : (value as { kind?: unknown }).kind))).size < 2;

const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === "" || (Array.isArray(value) && value.length === 0);
const isSame = (one: unknown, other: unknown) => (isEmpty(one) && isEmpty(other)) || sameValue(one, other);

/** The stored row's ids say nothing to people. */
const isTelling = (text: string) => !/^[a-z0-9]{20,}$/.test(text);

function told(field: string, fields: Fields, tell: Merging<object>["tell"]): { name: string; value: string | null } {
  const { name, value } = tell?.(field, fields) ?? {};
  const isCents = field.endsWith("Cents");
  const plain = fields[field];
  const words = isCents && typeof plain === "number" ? dollarText(plain / 100) : wordsOf(plain);
  return {
    name: name ?? title(splitTitle(field.replace(/(Amount)?Cents$|Id$/, ""))),
    value: value === undefined ? (isTelling(words) ? words : null) : value,
  };
}

/** What one has added and removed, in the list as it is now. */
function mergeList(now: unknown[], next: unknown[], shown: unknown[]): unknown[] {
  const holds = (list: unknown[], entry: unknown) => list.some((each) => sameValue(each, entry));
  const kept = now.filter((entry) => holds(next, entry) || !holds(shown, entry));
  return [...kept, ...next.filter((entry) => !holds(shown, entry) && !holds(kept, entry))];
}

/** Both values, for whoever comes back to a field that has changed meanwhile. */
function newerSentence(field: string, stored: Fields, change: Fields, tell: Merging<object>["tell"]): string {
  const { name, value } = told(field, stored, tell);
  const own = told(field, change, tell).value;
  if (value === null || own === null) return `${name} was changed meanwhile.`;
  return `${name} was ${value ? `changed to ${value}` : "emptied"} meanwhile. You ${own ? `entered ${own}` : "emptied it"}.`;
}

/**
 * An edit as it is to be stored: what its writer changed, beside what others have changed since the writer saw the
 * record. A field that both have changed takes the last value that arrives, unless the edit had to wait for the line:
 * then the newer one stays. Only the writer's page knows which it was, so it is asked first.
 */
export function mergeChange<Change extends object>(
  stored: object,
  change: Change,
  seen: Seen | undefined,
  { parts = [], lists = [], asStored = (fields) => fields, tell }: Merging<Change> = {},
): Change {
  if (!seen) return change;
  const newer: string[] = [];
  const merge = (now: Fields, next: Fields, shown: Fields, part = ""): Fields => {
    const isPart = part !== "";
    // An emptied part may be missing from what comes.
    const names = isPart ? Object.keys({ ...now, ...shown, ...next }) : Object.keys(next);
    const merged = names.map((name): [string, unknown] => {
      const [is, becomes, was] = [now[name], next[name], shown[name]];
      if (!isPart && !(name in shown)) return [name, becomes];
      if (parts.includes(part + name) && becomes && isOfOneKind(is, becomes, was))
        return [name, merge((is ?? {}) as Fields, becomes as Fields, (was ?? {}) as Fields, `${part}${name}.`)];
      if (isSame(becomes, was)) return [name, is];
      if (lists.includes(part + name))
        return [name, mergeList((is ?? []) as unknown[], becomes as unknown[], (was ?? []) as unknown[])];
      if (isSame(is, was) || isSame(is, becomes)) return [name, becomes];
      newer.push(newerSentence(name, now, next, isPart ? undefined : tell));
      return [name, seen.newer === "keep" ? is : becomes];
    });
    return isPart ? present(Object.fromEntries(merged)) : Object.fromEntries(merged);
  };
  const shown = { ...seen.fields, ...asStored(seen.fields as Change) } as Fields;
  const merged = merge(stored as Fields, change as Fields, shown);
  if (newer.length > 0 && !seen.newer) fail([...new Set(newer)].join("\n"), NEWER);
  return merged as Change;
}
