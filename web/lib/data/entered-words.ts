import { isRecord } from "@velto/utils/is-record";
import { dollarText } from "@velto/utils/money";
import { sameValue } from "@velto/utils/same-value";
import { titleWords } from "@velto/utils/title";
import { wordsOf } from "@velto/utils/words";

type Fields = Record<string, unknown>;

/** Fields whose values may appear neither in a notice nor on the disk. */
export const SECRET = /(apiKey|password|secret|token|taxpayerIdentifier)$/i;
/** Ids and keys aren't shown either. */
const UNTOLD = new RegExp(`(ids?|key)$|${SECRET.source}`, "i");

/** What is picked from a list is stored as one word, as in "SavingsAccount". */
const PICKED = /type$/i;

function valuesOf(changed: object, seen: Fields): string[] {
  return Object.entries(changed).flatMap(([name, value]): string[] => {
    if (UNTOLD.test(name) || typeof value === "boolean" || sameValue(value, seen[name])) return [];
    if (typeof value === "number" && name.endsWith("Cents")) return [dollarText(value / 100)];
    // The fields may come in an object such as `update`, whose name means nothing to the member.
    if (isRecord(value)) return valuesOf(value, isRecord(seen[name]) ? seen[name] : seen);
    const isPicked = typeof value === "string" && PICKED.test(name);
    return [isPicked ? titleWords(value) : wordsOf(value)].filter(Boolean);
  });
}

/**
 * The values of an edit as its fields show them, for a notice: when it appears, the fields may show something else or
 * be gone. Values that were sent along unchanged are left out.
 */
export const enteredWords = (changed: object, seen: Fields = {}): string => valuesOf(changed, seen).join(", ");
