// What telephones and mail programs write by themselves says nothing of what their owners want.

/** Somebody is driving, or has silenced the telephone. */
const TEXT = /\bdriving with .{0,60}\bturned on\b|\bnot receiving notifications\b/i;
/** Whoever goes on with "call me at six" or "I'll call you at six" has written it. */
const DRIVING =
  /^\W*i.?m driving right now\W*(?:(?:and |but )?(?:i.?ll|(?:i )?will) (?:get back|reply|respond|call|text)\b(?: (?:to|you|back|later|soon|shortly|asap)\b)*(?: (?:when|once|after|as soon)\b[^.!?,]*)?\W*)?$/i;

const SUBJECT =
  /^(?:re: ?)?(?:automatic reply|auto-?reply|autoreply|out of (?:the )?office|vacation reply|respuesta automática)\b/i;

export const isAutomaticText = (text: string): boolean => TEXT.test(text) || DRIVING.test(text);
export const isAutomaticSubject = (subject: string): boolean => SUBJECT.test(subject.trim());
