// What people write who want to hear no more from us. 47 CFR 64.1200(a)(10) names the single words, and binds us as well to any
// other plain way of saying it.

const STOP_WORDS = new Set(["stop", "stopall", "unsubscribe", "cancel", "end", "quit", "revoke", "optout"]);
const START_WORDS = new Set(["start", "unstop"]);

const lettersOf = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, "");

/** In lower case, one blank between words, "don't" as "dont", and "|" where a sentence ends or breaks. */
const plainWords = (text: string) =>
  text
    .toLowerCase()
    .replaceAll(/['’‘`´]/g, "")
    .replaceAll(/[.!?,;:()\n"“”…–—]+/g, " | ")
    .replaceAll(/[^\p{L}\p{N}|]+/gu, " ")
    .trim();

const any = (...patterns: string[]) => `(?:${patterns.join("|")})`;
const sentence = (pattern: string) => new RegExp(`(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}])`, "u");
/** With nothing else before the sentence ends. */
const alone = (pattern: string) => new RegExp(`(?:^|\\| )${pattern}(?= \\||$)`, "u");

const WRITE = "(?:text|txt|message|msg|e ?mail|write(?: to)?|contact|spam|bother|harass)";
const WRITING = "(?:texting|txting|messaging|e ?mailing|writing|contacting|spamming|bothering|harassing)";
const CALL = "(?:call|phone|ring)";
const CALLING = "(?:calling|phoning|ringing|calls)";
const MESSAGES = "(?:texts?|txts?|messages?|msgs?|e ?mails?|spam|contact|communications?)";
const FILLING =
  "(?:(?:sending|with|me|us|all|any|more|anymore|further|of|the|this|these|those|your|automated|marketing) )*";
const WHOM = "(?: (?:me|us|this number|this phone|my phone|my number|here))?";
const FOR_GOOD = "(?: (?:again|any ?more|any longer|ever|further|at all))";
const END = "(?: (?:please|pls|thanks?|thank you|ok|okay))*(?= \\||$)";
const NOBODY_ELSE = "(?! (?:you|him|her|them|my (?!phone|number|cell)))";
/**
 * Nobody is asked to stop by "I'll stop bothering you" or "Please don't stop", and others by "Can you make them stop?". But
 * "I told you people to stop" means us.
 */
const STOP =
  "(?<!(?:^| )(?:i|ill|i will|should we|dont|do not|never|wont|not|cant|(?:dont|do not) want you to|(?:they|them|(?<!your? )(?:people|lenders|companies))(?: to)?) )(?:stop|quit|cease)";
/** Nor by "I don't text" or "You never call". */
const DONT = "(?<!(?:^| )(?:i|we|you|they) )(?:dont|do not|never)(?: (?:ever|please))?";
/** "I don't want …" is plain where nothing follows: "I don't want calls from other lenders" speaks of others. */
const UNWANTED =
  "(?<!(?:^| )(?:you|they|he|she) )(?:dont|do not|no longer|never) (?:(?:really|ever|even) )?(?:want|wish)";
const GETTING = "(?:to (?:keep )?(?:get|getting|receive|receiving|see) )?";
const US = "(?:you|your (?:company|office|team))";
const FROM_US = `(?: (?:from ${US}|to me|to this number|like this))?`;
const TEXTS = "(?:texts?|txts?|text messages|messages?|msgs?|e ?mails?|communications?)";
const ADDRESSED = "(?:contacted|texted|messaged|e ?mailed|bothered|solicited)";

const POLITE = "(?:(?:please|pls|just|ok|no|now|thanks|thank you|i said) )*";
/** Among other sentences too: "No thanks. Stop." */
const REFUSAL_ALONE = alone(
  `${POLITE}(?:stop+|unsub|unsubscribe|remove me|take me off|revoke consent)(?: (?:it|this|that|now|already|please|pls|stop|thanks|thank you|thx))*`,
);
/** Nothing more may be said: "Yes, remove it" and "Remove: the old card" speak of the loan. */
const REMOVE = /^(?:(?:please|pls|just) )*remove(?: (?:now|please|pls|thanks|thank you))*(?: \|(?: sent from .*)?)?$/;

/** Whoever says so means it for good, whatever else they complain of: "Take me off your list. You text me at work!" */
const FOR_EVER = [
  `${DONT} ${any(WRITE, CALL)}${WHOM}${FOR_GOOD}`,
  `(?:take|remove|delete|drop|get) (?:me|us|my (?:name|number|phone|phone number|e ?mail|info)|this number) (?:off|from|out of) (?:[a-z]+ ){0,3}(?:lists?|database|system|campaigns?)`,
  "want off (?:of )?(?:your|this) (?:[a-z]+ )?list",
  `be (?:taken|removed|deleted|dropped) (?:off|from|out of) (?:[a-z]+ ){0,3}(?:lists?|database|system|campaigns?)`,
  `opt(?:ing|ed)? (?:me |us )?out of ${FILLING}${any(MESSAGES, WRITING)}`,
  `(?:revoke|withdraw) my (?:consent|permission)${END}`,
  `unsubscribe`,
  `leave (?:me|us) alone`,
];

/**
 * Once a credit report is ordered, its agency sells the borrower's number: "I get calls from ten other lenders. How do I opt
 * out?" asks us for help. Whoever says "Stop texting me" beside it still means us.
 */
const OPT_OUT = any(
  `opt(?:ing|ed)? (?:me |us )?out${END}`,
  `how (?:do|can) (?:i|we) (?:stop|end|cancel|block|turn off) (?:(?:receiving|getting) )?${FILLING}${TEXTS}${FROM_US}${END}`,
);
const OPTS_OUT = sentence(OPT_OUT);
const FROM_OTHERS = sentence(
  "(?:calls|texts|messages|e ?mails|offers|mail|letters) from (?:[a-z]+ ){0,3}(?:other|different|random)",
);

const MENSAJES = "(?:mensajes|textos|correos)";
/** Only as a wish: "No me escribieron" complains of the contrary. */
const IN_SPANISH = [
  `no (?:me|nos) ${any("escriban?", "contacten?", "molesten?", "texteen?", "manden?", "env[ií]en?")}(?: m[aá]s)?(?: ${MENSAJES})?(?: m[aá]s)?`,
  `no quiero (?:(?:recibir|m[aá]s|sus) )*${MENSAJES}`,
  `(?:dej|par)[ae]n? de (?:escribir|mandar|enviar|contactar|molestar|textear)(?:me|nos)?(?: ${MENSAJES})?`,
].map((wish) => `${wish}(?: por favor)?(?= \\||$)`);

/** Plain enough to be followed at once. */
const REFUSALS = [
  ...IN_SPANISH,
  `${STOP} ${FILLING}${any(`${WRITING}${NOBODY_ELSE}`, MESSAGES)}`,
  `no more ${FILLING}${MESSAGES}${FROM_US}${END}`,
  `(?:discontinue|cancel) ${FILLING}(?:texts|txts|messages|e ?mails|contact|communications?)${FROM_US}${END}`,
  `(?<!did we )${STOP} (?:receiving|getting) ${FILLING}${TEXTS}${FROM_US}${END}`,
  `${UNWANTED} ${any(
    `${GETTING}${FILLING}${TEXTS}${FROM_US}`,
    `to hear (?:anything )?from ${US}`,
    `to be ${any(ADDRESSED, `on (?:your|this|any) (?:[a-z]+ ){0,2}lists?`)}`,
    `you (?:to )?(?:keep )?${any(WRITING, WRITE)}${WHOM}`,
  )}${any(FOR_GOOD, END)}`,
  `${DONT} ${any(WRITE, `send(?: me| us)?(?: any| more)* ${MESSAGES}`)}${WHOM}(?: (?:by|via) texts?)?${any(FOR_GOOD, END)}`,
  `(?:dont|do not|never) consent(?:ed)? to ${FILLING}${any(TEXTS, WRITING)}`,
  `(?:remove|delete|lose|forget|erase) (?:my|this) (?:phone |cell )?number(?! (?:from|on) (?:the|my|our) )`,
  ...FOR_EVER,
].map(sentence);

/** The same, unless texts are welcome instead. */
const CALL_REFUSALS = [
  `${STOP} ${FILLING}${CALLING}${NOBODY_ELSE}`,
  `no more ${CALLING}${END}`,
  `(?=no )(?<=(?:^|\\| )${POLITE})no ${FILLING}${any(TEXTS, "calls")} (?:please|pls)${END}`,
  `${UNWANTED} ${any(
    `${GETTING}${FILLING}calls${FROM_US}`,
    "to be called",
    `you (?:to )?(?:keep )?${any("calling", CALL)}${WHOM}`,
  )}${any(FOR_GOOD, END)}`,
  `${DONT} ${CALL}${WHOM}${any(FOR_GOOD, END)}`,
].map(sentence);
/** They still want to hear from us, at another time or elsewhere: only people can see to that. */
const TIME = any(
  "(?:until|till|while (?:i|im|we|were)|during|for now|at (?:work|night)|(?:so|this|that) (?:late|early))",
  "before (?:\\d+|noon|tomorrow|next|(?:mon|tues|wednes|thurs|fri|satur|sun)day)",
);
const ELSEWHERE = any(
  "my (?:old|previous|former) (?:e ?mail|address|number|phone|cell)",
  "(?:my|the) new (?:e ?mail|address|number|phone|cell)(?: [a-z]+)? is",
  "(?:use|try) (?:this one|my (?:new|other|work|home|personal))",
  "(?:e ?mails?|e ?mailing)(?: [a-z]+){0,4}(?: \\|)? (?:just |only |please )?(?:text (?:me|us)|texts? (?:is|are|works?))",
  "correos?(?: [\\p{L}]+){0,4}(?: \\|)? (?:mejor|solo|sólo|prefiero) (?:por )?(?:mensajes|textos?)",
);
const [AT_TIMES, AT_PLACES] = [sentence(TIME), sentence(ELSEWHERE)];
const FINALLY = sentence(`${any(...FOR_EVER, OPT_OUT)}(?![^|]* ${TIME}(?![\\p{L}\\p{N}]))`);
const isConditional = (words: string) => AT_PLACES.test(words) || (AT_TIMES.test(words) && !FINALLY.test(words));

const INVITATION = sentence(
  any(
    "(?:text|e ?mail|message|write)(?: to)? (?:me|us|instead|only)",
    "(?:just|only|prefer) (?:to )?(?:texts?|texting|e ?mails?)",
    "(?:texts?|texting|e ?mails?|e ?mailing) (?:is|are|works) (?:ok|okay|fine|good|better|best|great)",
  ),
);

const LENDER = "(?:lender|loan officer|broker|bank|company)";

/** May mean that, or that we have reached somebody else. */
const DOUBTS = sentence(
  any(
    "(?:stop|quit|cease)",
    "opt(?:ing|ed)? (?:me |us )?out",
    `(?:dont|do not|never) (?:ever |please )?${any(WRITE, CALL)}`,
    `${UNWANTED}(?! to ${WRITE})(?: [a-z]+){0,4} ${any(TEXTS, ADDRESSED, "spam", "contact", "calls", "called", "hear from")}`,
    "(?:remove|delete) (?:me|us)",
    "take (?:me|us|my (?:name|number)) off",
    "wrong (?:number|person|phone)",
    "(?:not|no longer|arent|isnt) (?:really |at all )?interested",
    `(?:went|going|go|gone|working|signed|closed) with ${any(`(?:another|a different) ${LENDER}`, `some(?:one|body) else${END}`)}`,
    `already (?:have|got|found) (?:a|another|our|my) ${LENDER}${END}`,
    "(?<!(?:can|could|do|should|if) (?:i|we) (?:[a-z]+ ){0,2})(?:cancel|withdraw|withdrawing) (?:my|our|the) (?:application|loan)(?! fee)",
    `(?:enough|too many) (?:with )?${FILLING}${any(TEXTS, "calls")}`,
    `you (?:guys |all |people )?(?:keep|kept) ${any(WRITING, CALLING)} (?:me|us)`,
    `${any(WRITE, CALL)} (?:me|us) (?:again and (?:ill|i will|im (?:going to|gonna)) (?:sue|report|block)|too (?:much|often))`,
    "(?:no|do not) call (?:list|registry)",
    "(?:gave you|(?:how|where) did you (?:get|find)) my (?:name|number|info|information|e ?mail)",
    `(?:never|didnt|did not) (?:sign(?:ed)? up|ask(?:ed)?) for (?:this|these|any)(?: ${any(TEXTS, "calls")})?${END}`,
    "(?:ill report|reporting) you",
    "(?:fuck|f|piss|buzz|back) off",
    "no (?:me|nos) (?:llam|escrib|mand|env[ií]|contact|molest|text)[a-zéí]+",
    "no (?:me interesa|quiero (?:[a-z]+ )?(?:mensajes|llamadas|correos))",
    "(?:dej|par)[ae]n? de (?:llamar|escribir|mandar|enviar|contactar|molestar|textear)(?:me|nos)?",
  ),
);
/** Said to an offer, or in another language. */
const DOUBTS_ALONE = alone(
  any(
    "no(?: \\|)? (?:thanks|thank you)",
    `${POLITE}cancel(?: (?:please|pls))?`,
    `${POLITE}no more(?: (?:please|pls|thanks|thank you))*`,
    `${POLITE}no ${FILLING}${any(TEXTS, "calls")}`,
    "dnc|go away|get lost",
    "alto",
    "pare",
    "parar",
    "basta",
    "arr[eê]te?z?",
  ),
);

const RESTART = new RegExp(
  `^${POLITE}(?:re)?start(?: (?:texting|messaging|sending|me|us|texts|messages|again|please|pls))+$`,
);

/**
 * What a message says about hearing from us: "stop" and "start" are words for a machine, a "refusal" says the same as "stop"
 * to a person, and what is "unclear" only people should answer.
 */
export function wishIn(text: string): "stop" | "start" | "refusal" | "unclear" | undefined {
  const word = lettersOf(text);
  if (STOP_WORDS.has(word)) return "stop";
  if (START_WORDS.has(word)) return "start";
  const words = plainWords(text);
  // A signature may follow.
  const first = words.split(" |")[0]!;
  if (RESTART.test(first)) return "start";
  if (REFUSAL_ALONE.test(words) || REMOVE.test(words)) return "refusal";
  const optsOut = OPTS_OUT.test(words) && !FROM_OTHERS.test(words);
  if (optsOut || REFUSALS.some((refusal) => refusal.test(words) || refusal.test(first)))
    return isConditional(words) ? "unclear" : "refusal";
  if (CALL_REFUSALS.some((refusal) => refusal.test(words)))
    return isConditional(words) || INVITATION.test(words) ? "unclear" : "refusal";
  // What follows "Remove" may be a name under a letter, or what is to be removed.
  return DOUBTS.test(words) || DOUBTS_ALONE.test(words) || REMOVE.test(first) ? "unclear" : undefined;
}
