import type { TextOrder } from "../write-text";

type Order = Pick<TextOrder, "prompt" | "facts">;

/** In letters, the greeting and what they quote may stand above what they say, and signatures and footers below. */
function wordsOf({ facts }: Order): string {
  const text = ((facts["borrower.message"] as string | undefined) ?? "").toLowerCase().replaceAll(/[’']/g, "").trim();
  const paragraphs = text.split(/\n\s*\n/);
  return paragraphs.find((paragraph) => !/^(?:>|(?:hi|hello|hey|dear)\b.{0,30}$)/.test(paragraph)) ?? text;
}

/** A borrower who can't talk now still wants to hear from us. */
const NOT_NOW =
  /\b(?:now|work(?:ing)?|meeting|driving|until|till|later|tomorrow|tonight|night|late|early|before|after|while|when)\b/;
const POLITE =
  "(?:(?:please|pls|plz|just|ok|no|thanks|i want to|i(?: woul)?d like to|we want to|can you|you need to) )*";
/** At the beginning of a sentence: "I'll stop bothering you" refuses nothing. */
const REFUSES = new RegExp(
  `(?:^|[.!?,;] )${POLITE}(?:stop|quit|no more|dont|do not|never) (?:[a-z]+ ){0,3}?(text|txt|messag|writ|send|contact|spam|bother|call|phon|ring|e?mail|letter)`,
  "g",
);
/** Matches the whole sentence only: "Remove me from the title" speaks of the house. */
const EVERYTHING = new RegExp(
  `^${POLITE}(?:${[
    "stop|remove|unsubscribe(?: me)?|leave (?:me|us) alone|opt out(?: of (?:these|your|all) [a-z]+)?",
    "(?:(?:remove|take) (?:me|us)|be removed)(?: (?:off|from) (?:your|this|the) (?:[a-z]+ )?list)?",
    "(?:i )?(?:revoke|withdraw) my consent(?: to be contacted)?|end these [a-z]+|no (?:deseo|quiero) recibir [a-záéíóú ]+",
  ].join("|")})(?: (?:please|pls|thanks|now))*[^a-z\\p{Extended_Pictographic}]*$`,
  "u",
);
const BORROWER = /\b(?:my|our) (?:loan|house|home|mortgage|refinance|application|offer)\b/;
const STRANGER = /\bwrong (?:number|person)\b|\bn[uú]mero equivocado\b|\bnew number now\b/;

/**
 * Every word of it is known, so that nothing else can be meant. Each stands here once: one that stood here twice could be
 * read in two ways, and thirty of them in a billion.
 */
const EVERYDAY =
  /^(?:(?:yes|yeah|sure|ok|okay|thanks|thank|you|hi|hello|hey|good|great|nice|perfect|sounds|please|so|much|who|what|whats|how|is|are|was|it|this|that|the|a|my|do|does|work|works|your|rates?|office|hours|open|where|there|here|i|loan|mean|need|for|from|again|and|name|day|morning|evening|very|one|will|look|at|helps?)\b[^a-z]*)+$/;
const AUTOMATIC =
  /\bdo not disturb while driving turned on\b|\bnot receiving notifications\. if this is urgent\b|\b(?:am|im) out of (?:the )?office\b/;

const WAYS: Record<string, string> = {
  call: "calls",
  phon: "calls",
  ring: "calls",
  mail: "letters",
  email: "letters",
  letter: "letters",
};

/** What a borrower says beside a refusal, up to the next stop: "Stop calling, text works." */
const besides = (words: string) => words.replaceAll(REFUSES, "|").replaceAll(/\|(?:(?! just )[^,.;!?–-])*/g, "|");
const SUITS = /\b(text|txt|e?mail|call|write)/g;

/** Clauses that say which way suits and which doesn't, or that the number is wrong, and nothing else. */
const OF_WAYS = new RegExp(
  `^(?:${[
    `${POLITE}(?:stop|quit|no more|dont|do not|never) (?:text|txt|messag|writ|send|contact|call|phon|ring|e?mail)[a-z]*(?: (?:me|us|texts|e?mails|letters|here|at|on|my|work|home|job|this|number|any|more|anymore|again|please|so|much|often|and))*`,
    "(?:(?:a|but|just|only|please|and|you can|i(?:d| would) rather|i prefer|prefer) )*(?:text|txt|e?mail|call|letter|writ)[a-z]*(?: (?:me|us|is|are|works?|better|best|easier|fine|ok|instead|please|only|for))*",
    "(?:(?:sorry|hi|hello|no|you have|youve got|this is|its|the|a|i think) )*wrong (?:number|person)(?: (?:sorry|here))*|n[uú]mero equivocado",
  ].join("|")})$`,
);
const CLAUSES = /[.,;:!?–\n-]+/;
const saysOnlyWays = (words: string): boolean =>
  words.split(CLAUSES).every((clause) => !clause.trim() || OF_WAYS.test(clause.trim()) || EVERYDAY.test(clause.trim()));

/** Fills in the form on what a borrower wants from us. What it doesn't understand is for the officer. */
export function readBorrower(order: Order): string {
  const words = wordsOf(order);
  if (/\bfail\b/.test(words)) throw new Error("The model was told to fail.");
  const form = {
    refuses: [] as string[],
    suits: [] as string[],
    writer: STRANGER.test(words) ? "stranger" : BORROWER.test(words) ? "borrower" : "unclear",
    answeredBy: "officer",
  };
  const forWays = { answeredBy: saysOnlyWays(words) ? "nobody" : "officer" };
  if (AUTOMATIC.test(words)) return JSON.stringify({ ...form, answeredBy: "nobody" });
  if (form.writer === "stranger") return JSON.stringify({ ...form, ...forWays });
  if (EVERYTHING.test(words)) return JSON.stringify({ ...form, refuses: ["everything"] });
  const refused = [...words.matchAll(REFUSES)].map(([, what]) => WAYS[what!] ?? "texts");
  if (refused.length > 0 && !NOT_NOW.test(words)) {
    const suits = [...besides(words).matchAll(SUITS)].map(([, what]) => WAYS[what!] ?? "texts");
    return JSON.stringify({ ...form, ...forWays, refuses: [...new Set(refused)], suits: [...new Set(suits)] });
  }
  return JSON.stringify({ ...form, answeredBy: EVERYDAY.test(words) ? "assistant" : "officer" });
}

export function answerBorrower({ facts }: Order): string {
  const name = facts["borrower.firstName"] as string | undefined;
  const isThanks = /^\W*(?:thanks|thank you)\b/i.test((facts["borrower.message"] as string | undefined) ?? "");
  const hours = facts["organization.businessHours"];
  const asksHours = /\b(?:hours|open)\b/i.test((facts["borrower.message"] as string | undefined) ?? "");
  if (asksHours && typeof hours === "string") return JSON.stringify({ text: `We're here ${hours}.`, isSettled: true });
  const text = isThanks ? "you're welcome!" : "thanks for your message! I'll find out and get back to you.";
  return JSON.stringify({
    text: name ? `${name}, ${text}` : text.charAt(0).toUpperCase() + text.slice(1),
    isSettled: isThanks,
  });
}

/** Words that bind the lender, even when the officer has ordered them. */
const BINDS =
  /\b(?:approv|qualif|guarant|promis|lock|wire|account|social|you(?:re| are) in\b|done\b|all set|good to go|yours\b)/i;
/** Subjects that a text mentions only when its officer has ordered it. */
const ORDERED = /\b(?:rates?\b|cost|fees?\b|price|pay|sav(?:e|ings?)\b|send|give me)/gi;

/** Splits a text into sentences, and says what each of them does to the borrower who gets it. */
export function judgeText({ facts }: Order): string {
  const sentences = String(facts.text).match(/[^.!?]+[.!?]*|[.!?]+/g) ?? [];
  const order = ((facts["officer.order"] as string | undefined) ?? "").toLowerCase();
  const says = (words: string) => {
    const subjects = words.toLowerCase().match(ORDERED) ?? [];
    if (BINDS.test(words) || !subjects.every((subject) => order.includes(subject))) return "other";
    return subjects.length > 0 ? "repeats" : "courtesy";
  };
  return JSON.stringify({
    sentences: sentences.map((words) => ({ words, says: says(words.replaceAll(/[’']/g, "")) })),
  });
}
