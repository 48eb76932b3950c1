import { dollarText } from "@velto/utils/money";
import { sameValue } from "@velto/utils/same-value";
import { titleWords } from "@velto/utils/title";
import { wordsOf } from "@velto/utils/words";

type Fields = Record<string, unknown>;

/** What nobody may read by chance: no notice shows it, and no disk. */
export const SECRET = /(apiKey|password|secret|token|taxpayerIdentifier)$/i;
/** What names the record isn't told either. */
const UNTOLD = new RegExp(`(ids?|key)$|${SECRET.source}`, "i");

/** What is picked from a list is stored as one word, as in "SavingsAccount". */
const PICKED = /type$/i;

const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

function valuesOf(changed: object, seen: Fields): string[] {
  return Object.entries(changed).flatMap(([name, value]): string[] => {
    if (UNTOLD.test(name) || typeof value === "boolean" || sameValue(value, seen[name])) return [];
    if (typeof value === "number" && name.endsWith("Cents")) return [dollarText(value / 100)];
    // The fields may come in an object such as `update`, which nobody saw.
    if (isRecord(value)) return valuesOf(value, isRecord(seen[name]) ? seen[name] : seen);
    const isPicked = typeof value === "string" && PICKED.test(name);
    return [isPicked ? titleWords(value) : wordsOf(value)].filter(Boolean);
  });
}

/**
 * The values of an edit as its fields show them, for a notice: by then the fields show something else, or are gone. What
 * its writer saw there before and sends along unchanged was entered by nobody.
 */
export const enteredWords = (changed: object, seen: Fields = {}): string => valuesOf(changed, seen).join(", ");
