/** Why a text didn't arrive, by the company's codes. The company's own messages are written for programmers. */
const SENTENCES: Record<string, string> = {
  21211: "This isn't a valid phone number.",
  21408: "Texts to this country aren't switched on.",
  21608: "A trial account texts only numbers that it has confirmed.",
  21610: "They opted out. Only their own START allows texts again.",
  21612: "This number can't receive your texts.",
  21614: "This number can't receive your texts.",
  30003: "The phone is off or out of reach. Try later.",
  30004: "The phone or its carrier blocks your texts.",
  30005: "This number is unknown or no longer in use.",
  30006: "This is a landline, or its carrier takes no texts.",
  30007: "A filter stopped this text. Word it differently.",
  30008: "It wasn't delivered; the carrier gave no reason.",
  30023: "Today's limit is reached. Try again tomorrow.",
  30032: "Your number isn't registered for texts yet.",
  30034: "Your number isn't registered for texts yet.",
  30035: "Your number isn't registered for texts yet.",
};

export const textRefusal = (code: string | number | undefined): string | undefined => SENTENCES[String(code)];
