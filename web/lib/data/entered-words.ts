import { dollarText } from "@velto/utils/money";
import { wordsOf } from "@velto/utils/words";

/** What names the record, and what must not stand in a notice. */
const UNTOLD = /(id|key|password|secret|token|taxpayerIdentifier)$/i;
const LONGEST = 300;

function valuesOf(changed: object): string[] {
  return Object.entries(changed).flatMap(([name, value]): string[] => {
    if (UNTOLD.test(name) || typeof value === "boolean") return [];
    if (typeof value === "number" && name.endsWith("Cents")) return [dollarText(value / 100)];
    if (typeof value === "object" && value !== null && !Array.isArray(value)) return valuesOf(value as object);
    return [wordsOf(value)].filter(Boolean);
  });
}

/** The values of an edit as its fields show them, for a notice: by then the fields show something else, or are gone. */
export function enteredWords(changed: object): string {
  const words = valuesOf(changed).join(", ");
  return words.length > LONGEST ? `${words.slice(0, LONGEST)}…` : words;
}
