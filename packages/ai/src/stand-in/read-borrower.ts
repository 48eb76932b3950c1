import type { TextOrder } from "../write-text";

type Order = Pick<TextOrder, "prompt" | "facts">;

const wordsOf = ({ facts }: Order) =>
  ((facts["borrower.message"] as string | undefined) ?? "").toLowerCase().replaceAll(/[’']/g, "").trim();

/** Somebody who can't talk now still wants to hear from us. */
const NOT_NOW =
  /\b(?:now|work(?:ing)?|meeting|driving|until|till|later|tomorrow|tonight|night|late|early|before|after|while|when)\b/;
const REFUSES =
  /\b(?:stop|quit|no more|dont|do not|never|no) (?:\w+ ){0,3}?(text|txt|messag|writ|send|contact|spam|bother|call|phon|ring|e?mail|letter)/g;
const EVERYTHING =
  /\b(?:unsubscribe|opt(?:ing)? out|leave me alone|(?:remove|take) me|be removed|(?:off|from) (?:\w+ ){0,2}lists?|(?:revoke|withdraw) my consent|end th(?:ese|is)|hear (?:nothing|no) more)\b|\bno (?:deseo|quiero) recibir\b|^(?:please )?(?:stop|remove)\b[^a-z]*$/;
const STRANGER = /\bwrong (?:number|person)\b|\bn[uú]mero equivocado\b|\bnew number now\b/;

/** Every word of it is known, so that nothing else can be meant. */
const EVERYDAY =
  /^(?:(?:yes|yeah|sure|ok|okay|thanks|thank|you|hi|hello|hey|good|great|nice|perfect|sounds|please|so|much|who|what|whats|how|is|are|was|it|this|that|the|a|my|do|does|work|works|your|rates?|office|hours|open|where|there|here|i|a|loan|mean|need|for|from|again|and|name|again|day|morning|evening|very|one|will|look|at|helps?)\b[^a-z]*)+$/;
const AUTOMATIC =
  /\bdo not disturb while driving turned on\b|\bnot receiving notifications\b|\b(?:am|im) out of (?:the )?office\b/;

const WAYS: Record<string, string> = {
  call: "calls",
  phon: "calls",
  ring: "calls",
  mail: "letters",
  email: "letters",
  letter: "letters",
};

/** What else they say beside a refusal, up to the next stop: "Stop calling, text works." */
const besides = (words: string) => words.replaceAll(REFUSES, "|").replaceAll(/\|(?:(?! just )[^,.;!?–-])*/g, "|");
const SUITS = /\b(?:text|txt|e?mail|call|write)/;

/** Fills in the form on what somebody wants from us. What it doesn't understand is for the officer. */
export function readBorrower(order: Order): string {
  const words = wordsOf(order);
  if (/\bfail\b/.test(words)) throw new Error("The model was told to fail.");
  const form = {
    refuses: [] as string[],
    namesOtherWay: false,
    wrongPerson: STRANGER.test(words),
    answeredBy: "officer",
  };
  if (AUTOMATIC.test(words)) return JSON.stringify({ ...form, answeredBy: "nobody" });
  if (form.wrongPerson) return JSON.stringify(form);
  if (EVERYTHING.test(words)) return JSON.stringify({ ...form, refuses: ["everything"] });
  const refused = [...words.matchAll(REFUSES)].map(([, what]) => WAYS[what!] ?? "texts");
  if (refused.length > 0 && !NOT_NOW.test(words))
    return JSON.stringify({ ...form, refuses: [...new Set(refused)], namesOtherWay: SUITS.test(besides(words)) });
  return JSON.stringify({ ...form, answeredBy: EVERYDAY.test(words) ? "assistant" : "officer" });
}

export function answerBorrower({ facts }: Order): string {
  const name = facts["primaryBorrower.firstName"] as string | undefined;
  const isThanks = /^\W*(?:thanks|thank you)\b/i.test((facts["borrower.message"] as string | undefined) ?? "");
  const text = isThanks ? "you're welcome!" : "thanks for your message! I'll find out and get back to you.";
  return JSON.stringify({
    text: name ? `${name}, ${text}` : text.charAt(0).toUpperCase() + text.slice(1),
    isSettled: isThanks,
  });
}
