import { formatPhone } from "@velto/utils/phone";

/** Why a text didn't arrive, by the company's codes. The company's own messages are written for programmers. */
const SENTENCES: Record<string, string> = {
  21211: "This isn't a valid phone number.",
  21408: "Texts to this country aren't switched on.",
  21608: "A trial account texts only numbers that it has confirmed.",
  21612: "This number can't receive your texts.",
  21614: "This number can't receive your texts.",
  30003: "The phone is off or out of reach. Try later.",
  30004: "The phone or its carrier blocks your texts.",
  30005: "This number is unknown or no longer in use.",
  30006: "This is a landline, or its carrier takes no texts.",
  30007: "A filter stopped this text. Word it differently.",
  30008: "It wasn't delivered; the carrier gave no reason.",
  30019: "The file is too large for their carrier. Send it by email.",
  30022: "Too many texts left at once. Send it again in a few minutes.",
  30023: "Today's limit is reached. Try again tomorrow.",
  30024: "Carriers don't know your number yet. Try again tomorrow.",
  30027: "T-Mobile takes no more of your texts today. Try again tomorrow.",
  30032: "Your number isn't registered for texts yet.",
  30034: "Your number isn't registered for texts yet.",
  30035: "Your number isn't registered for texts yet.",
};

/**
 * The company's code for people who have written STOP. It keeps that for each group of our numbers, and START opens only
 * the group to which it is sent.
 */
const OPTED_OUT = "21610";

/** `from` is our number. */
export const textRefusal = (code: string | number | undefined, from: string): string | undefined =>
  String(code) === OPTED_OUT
    ? `They opted out of texts from this number. Only their "START" to ${formatPhone(from)} allows them again.`
    : SENTENCES[String(code)];
