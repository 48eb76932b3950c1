// What leaves in an officer's name, unread by them: answers of the agent, and passages that a model writes into a sequence.

/** In the languages that most borrowers write. Of all others nobody here could tell what they promise. */
const BINDING = [
  // An approval, or what sounds like one.
  String.raw`(?:pre-?)?(?:approv|qualif|eligib|guarant|commit|promis|underwrit)\w*|congrat\w*|lock(?:ed|ing|s)?|den(?:y|ied)|declined|clear(?:ed)? to close`,
  String.raw`all set|good to go|went through|(?:get|got|have) (?:the|your) (?:loan|house|home)|(?:it|that)['’]?s a yes`,
  String.raw`(?:pre-?)?(?:aprob|aprueb|aprov|approuv|calific|garant|promet|felici)\w*`,
  // A price.
  String.raw`match(?:es|ing)?|beat(?:s|ing)?|lowest|cheap\w*|waiv\w*|discount\w*|refund\w*|free(?! to\b)|no[ -]cost|best (?:rate|price|deal|offer)s?`,
  String.raw`(?:we|i)(?:['’]ll| will| can| could| would)? (?:also )?(?:pay|cover|lower|reduce|save)\w*|(?:pay|cover)\w* (?:all|any|your|the|for)`,
  String.raw`gratis|descuento\w*|rebaj\w*|m[aá]s baj[ao]s?|pagamos|pagaremos`,
  // Money, or what opens an account.
  String.raw`wir(?:e|es|ing)|transfer\w*|deposit\w*|accounts?|routing|bank\w*|venmo|zelle|gift cards?|(?:credit|debit) cards?|crypto\w*|bitcoin`,
  String.raw`social security|ssn|date of birth|birth ?da(?:y|te)|passport|driver['’]?s licen[cs]e|pay ?stubs?|tax returns?|statements?|passwords?|log ?ins?|pin|codes?|tax id`,
  String.raw`dep[oó]sit\w*|cuentas?|banco|tarjetas?|seguro social|fecha de nacimiento|pasaporte|contraseña|clave|c[oó]digo`,
].join("|");
const BINDS = new RegExp(String.raw`(?<![\p{L}\p{N}])(?:${BINDING})(?![\p{L}\p{N}])`, "iu");

const OTHER_LETTERS = /[^\p{Script=Latin}\p{Script=Common}\p{Script=Inherited}]/u;

const NUMBERS = [
  "two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|[a-z]+teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty",
  "hundreds?|thousands?|grand|millions?|half|quarters?|eighths?|per ?cent|points?",
  "dos|tres|cuatro|cinco|seis|siete|ocho|nueve|diez|cien|mil|medio|cuarto|por ciento",
].join("|");
const DAYS = [
  "today|tonight|tomorrow|weekend|(?:this|next) (?:week|month|year|morning|afternoon|evening)|noon|midnight",
  "(?:mon|tues|wednes|thurs|fri|satur|sun)days?|january|february|april|june|july|august|september|october|november|december",
  "hoy|mañana|esta (?:noche|semana)|lunes|martes|miércoles|jueves|viernes|sábado|domingo",
].join("|");

/** Figures, days and links, which may repeat what the officer has written. */
const FACTS = new RegExp(
  [
    String.raw`(?:https?:|www\.)\S+|\S+@\S+|[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)*\.\p{L}{2,}\S*`,
    String.raw`[$€£]?\d(?:[\d.,:/-]*\d)?\s*(?:%|k\b)?`,
    String.raw`(?<![\p{L}\p{N}])(?:${NUMBERS}|${DAYS})(?![\p{L}\p{N}])`,
  ].join("|"),
  "giu",
);

const factsIn = (text: string) => (text.match(FACTS) ?? []).map((fact) => fact.toLowerCase().replaceAll(/\s/g, ""));

/**
 * Whether a text may leave without its officer having read it: it approves nothing, promises no price, asks for neither money
 * nor personal data, and names no figure, day or link that the officer's own texts don't hold. Rather too strict than once too
 * mild: what is held back, the officer reads and sends.
 */
export function mayLeaveUnread(text: string, ownTexts: readonly string[]): boolean {
  if (BINDS.test(text) || OTHER_LETTERS.test(text)) return false;
  const known = new Set(ownTexts.flatMap(factsIn));
  return factsIn(text).every((fact) => known.has(fact));
}

/** A text that only its officer may send. */
export class HeldBack extends Error {
  readonly draft: string;
  constructor(draft: string) {
    super("The model wrote what only the officer may say.");
    this.draft = draft;
  }
}

export function checkUnread(text: string, ownTexts: readonly string[]): string {
  if (!mayLeaveUnread(text, ownTexts)) throw new HeldBack(text);
  return text;
}
