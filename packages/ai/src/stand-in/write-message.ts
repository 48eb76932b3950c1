import type { TextOrder } from "../write-text";

/** Words that open an instruction, with what the text says in their place. */
const OPENINGS: readonly [RegExp, string][] = [
  [/^(?:please\s+)?(?:ask|find out)\s+(?:(?:him|her|them|the borrower)\s+)?/i, "I wanted to ask "],
  [/^(?:please\s+)?(?:thank)\s+(?:(?:him|her|them|the borrower)\s+)?/i, "Thank you "],
  [/^(?:please\s+)?(?:remind|tell)\s+(?:(?:him|her|them|the borrower)\s+)?/i, "I wanted to let you know "],
  [
    /^(?:please\s+)?(?:mention|write|say|explain|add)?\s*(?:(?:an?|one|two|short|friendly|warm|personal)\s+)*(?:something|sentences?|lines?|notes?|messages?)\s+(?:about|on)\s+/i,
    "I was just thinking about ",
  ],
];

/** One or two sentences made from the prompt, with the borrower's first name where the text before doesn't have it. */
export function writeMessage({ prompt, facts }: Pick<TextOrder, "prompt" | "facts">): string {
  if (/\bfail\b/i.test(prompt)) throw new Error("The model was told to fail.");
  const [firstName, before] = ["primaryBorrower.firstName", "message.before"].map((key) => {
    const fact = facts[key];
    return typeof fact === "string" ? fact.trim() : "";
  }) as [string, string];
  const name = before.includes(firstName) ? "" : firstName;
  const wish = prompt
    .trim()
    .replace(/\s+/g, " ")
    .replace(/[.!?]+$/, "");
  const [pattern, opening] = OPENINGS.find(([each]) => each.test(wish)) ?? [/^/, "I have some news for you: "];
  const sentence = `${opening}${wish.replace(pattern, "")}`
    .replace(/\b(?:his|her|their)\b/gi, "your")
    .replace(/\b(?:he|she|they)\b/gi, "you");
  const isInside = name !== "" || /[^.!?]$/.test(before);
  return `${name && `${name}, `}${lowerFirst(sentence, isInside)}.`;
}

const lowerFirst = (text: string, isInside: boolean) =>
  isInside && !text.startsWith("I ") ? text[0]!.toLowerCase() + text.slice(1) : text;
