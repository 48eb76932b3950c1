import { stateNames } from "@velto/definitions/us-states";
import { dollarText } from "@velto/utils/money";
import { sameValue } from "@velto/utils/same-value";
import { present } from "@velto/utils/present";
import { titleWords } from "@velto/utils/title";
import { literals } from "convex-helpers/validators";
import { ConvexError, type Infer, v } from "convex/values";
import { wordsOf } from "@velto/utils/words";

/**
 * What the writer of an edit saw in the fields that it changes; null where a field was empty. Pages send it along by
 * themselves.
 */
export const vSeen = v.object({
  fields: v.record(v.string(), v.any()),
  /** When the edit was made. Sent with switches. */
  at: v.optional(v.number()),
  /** Sent once a newer value was found: whether it stays. */
  newer: v.optional(literals("keep", "replace")),
});
export type Seen = Infer<typeof vSeen>;

/** By this code pages know that somebody else has changed a field since its writer saw it. */
export const NEWER = "newer";

type Fields = Record<string, unknown>;

interface Merging {
  /** The record as members know it: the writer may be on another page when the question about a newer value comes. */
  of: string;
  /** Fields whose members are changed one by one, such as an address; members of members as "draft.ytd". */
  parts?: readonly string[];
  /** Lists in which each entry is added or removed by itself, such as chosen stages. */
  lists?: readonly string[];
  /** Lists of records that are changed member by member, and by what an entry is known again in them. */
  entries?: Readonly<Record<string, (entry: never, place: number) => unknown>>;
  /** Fields that mean something only with one another, as a rate and its price: they stay or are replaced as one. */
  together?: readonly string[];
  /** Brings what was seen into the form in which `stored` and `change` are. */
  asStored?: (seen: never) => object;
  /** How members read the name and the value of a field. Left out, the value is told as it is; null tells none. */
  tell?: (field: string, fields: Fields) => { name?: string; value?: string | null };
}

/** Another kind has other members: such a part is changed as a whole. */
const isOfOneKind = (...values: unknown[]) =>
  new Set(values.flatMap((value) => (isEmpty(value) ? [] : (value as { kind?: unknown }).kind))).size < 2;

const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === "" || (Array.isArray(value) && value.length === 0);
const isSame = (one: unknown, other: unknown) => (isEmpty(one) && isEmpty(other)) || sameValue(one, other);

const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : value);
/** Fields that save during typing also send the blank between two words, and many texts are stored without it. */
const isUnchanged = (stored: unknown, seen: unknown) => isSame(trimmed(stored), trimmed(seen));

const STATE_NAMES: Partial<Record<string, string>> = stateNames;

/** A value as its field shows it. */
function shownWords(field: string, value: unknown): string {
  if (typeof value === "boolean") return value ? "yes" : "no";
  if (/^state(Code)?$/.test(field)) return STATE_NAMES[String(value)] ?? wordsOf(value);
  return wordsOf(value);
}

/** The stored row's ids say nothing to people. */
const isTelling = (text: string) => !/^[a-z0-9]{20,}$/.test(text);

/** An address has other names on the pages. */
const LABELS: Partial<Record<string, string>> = {
  addressLine1: "Street Address",
  addressLine2: "Address Line 2",
  unitIdentifier: "Unit",
  stateCode: "State",
  postalCode: "ZIP Code",
};

function told(field: string, fields: Fields, tell: Merging["tell"]): { name: string; value: string | null } {
  const { name, value } = tell?.(field, fields) ?? {};
  const isCents = field.endsWith("Cents");
  const plain = fields[field];
  const words = isCents && typeof plain === "number" ? dollarText(plain / 100) : shownWords(field, plain);
  return {
    name: name ?? LABELS[field] ?? titleWords(field.replace(/(Amount)?Cents$|Id$/, "")),
    value: value === undefined ? (isTelling(words) ? words : null) : value,
  };
}

/**
 * What the writer has added and removed, in the list as it is now. Equal entries are counted, for twins are of one age;
 * where both members did the same, it is done once.
 */
function mergeList(now: unknown[], next: unknown[], shown: unknown[]): unknown[] {
  const merged: unknown[] = [];
  for (const entry of [...now, ...next]) {
    const count = (list: unknown[]) => list.filter((each) => sameValue(each, entry)).length;
    const [own, others] = [count(next) - count(shown), count(now) - count(shown)];
    const isAgreed = Math.sign(own) === Math.sign(others);
    const change = isAgreed ? Math.sign(own) * Math.max(Math.abs(own), Math.abs(others)) : own + others;
    if (count(merged) < count(shown) + change) merged.push(entry);
  }
  return merged;
}

/** The entries of a list by what they are known by. Plain numbers as names would lose the list's order. */
const byName = (list: unknown, nameOf: (entry: never, place: number) => unknown): Fields =>
  Object.fromEntries(((list ?? []) as never[]).map((entry, place) => [`#${String(nameOf(entry, place))}`, entry]));

/** Both values, for the member who comes back to a field that has changed meanwhile. */
function newerSentence(field: string, stored: Fields, change: Fields, tell: Merging["tell"]): string {
  const { name, value } = told(field, stored, tell);
  const own = told(field, change, tell).value;
  // Another kind of rate may have the same number.
  if (value === null || own === null || value === own) return `${name} was changed meanwhile.`;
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
  { of, parts = [], lists = [], entries = {}, together = [], asStored, tell }: Merging,
): Change {
  if (!seen) return change;
  const newer: { field: string; sentence: string | undefined }[] = [];
  const merge = (now: Fields, next: Fields, shown: Fields, part = "", isList = false, within = ""): Fields => {
    // An emptied part may be missing from what comes.
    const names = part ? Object.keys({ ...now, ...shown, ...next }) : Object.keys(next);
    const merged = names.map((name): [string, unknown] => {
      const [is, becomes, was] = [now[name], next[name], shown[name]];
      if (!part && !(name in shown)) return [name, becomes];
      const joined = part || !together.includes(name) ? [] : together.filter((each) => each in next && each in shown);
      const differ = (one: Fields, other: Fields) => joined.some((each) => !isSame(one[each], other[each]));
      if (differ(next, shown) && differ(now, shown) && differ(now, next)) {
        const sentence = isSame(is, was) ? undefined : newerSentence(name, now, next, tell);
        newer.push({ field: name, sentence });
        return [name, seen.newer === "keep" ? is : becomes];
      }
      if (joined.length > 0) return [name, differ(next, shown) ? becomes : is];
      const path = [part, isList ? "" : name].filter(Boolean).join(".");
      const field = [within, name].filter(Boolean).join(".");
      const nameOf = isList ? undefined : entries[path];
      if (nameOf && becomes) {
        const [one, other, earlier] = [is, becomes, was].map((list) => byName(list, nameOf));
        return [name, Object.values(merge(one!, other!, earlier!, path, true, field))];
      }
      // An entry that another member has removed isn't brought back by a few of its members.
      const isPart = isList ? !isEmpty(is) : parts.includes(path);
      if (isPart && becomes && isOfOneKind(is, becomes, was)) {
        const told = newer.length;
        const members = merge((is ?? {}) as Fields, becomes as Fields, (was ?? {}) as Fields, path, false, field);
        if (!isEmpty(is)) return [name, members];
        // The first edit of a part, or of one that was emptied: what its writer left alone in it is stored nowhere else.
        return [name, seen.newer === "keep" && newer.length > told ? is : { ...(becomes as Fields), ...members }];
      }
      if (isSame(becomes, was)) return [name, is];
      if (lists.includes(path))
        return [name, mergeList((is ?? []) as unknown[], becomes as unknown[], (was ?? []) as unknown[])];
      if (isUnchanged(is, was) || isSame(is, becomes)) return [name, becomes];
      const last = path.split(".").at(-1)!;
      const [stored, own] = isList ? [{ [last]: is }, { [last]: becomes }] : [now, next];
      newer.push({ field, sentence: newerSentence(last, stored, own, part ? undefined : tell) });
      return [name, seen.newer === "keep" ? is : becomes];
    });
    return part ? present(Object.fromEntries(merged)) : Object.fromEntries(merged);
  };
  const shown = { ...seen.fields, ...asStored?.(seen.fields as never) } as Fields;
  const merged = merge(stored as Fields, change as Fields, shown);
  if (newer.length > 0 && !seen.newer) {
    const sentences = new Set(newer.flatMap(({ sentence }) => sentence ?? []));
    const message = `${of}: ${[...sentences].join(" ")}`;
    throw new ConvexError({ code: NEWER, message, fields: [...new Set(newer.map(({ field }) => field))] });
  }
  return merged as Change;
}
