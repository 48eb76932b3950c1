const ENDING =
  /\n\n\((?:Sent ([^()]+?))?(?:\. )?(?:Open on the member's screen: loan ([\w-]+))?(?:\. What stands above was said until ([^()]+?)\.)?\)$/;

/** What a model has to know beside a member's message. */
export interface MessageSetting {
  /** In words, as in "Friday, 2027-01-01, 10:12 EST". What was read for an earlier message is as old as that. */
  sentAt?: string | undefined;
  /** The loan that the member means by "this loan". */
  openLoan?: string | undefined;
  /** When the last message before was sent, where those don't say it themselves. */
  saidUntil?: string | undefined;
}

/**
 * Each message ends with its own setting, since a chat may go on for weeks, over many loans. In the instructions, before
 * the chat, each minute would make the provider read the whole chat anew.
 */
export function withSetting(text: string, { sentAt, openLoan, saidUntil }: MessageSetting): string {
  const told = [
    sentAt && `Sent ${sentAt}`,
    openLoan && `Open on the member's screen: loan ${openLoan}`,
    saidUntil && `What stands above was said until ${saidUntil}.`,
  ].filter(Boolean);
  return told.length > 0 ? `${text}\n\n(${told.join(". ")})` : text;
}

/** The member's own words, and their setting. */
export function splitSetting(text: string): MessageSetting & { text: string } {
  const [ending = "", sentAt, openLoan, saidUntil] = ENDING.exec(text) ?? [];
  return { text: text.slice(0, text.length - ending.length), sentAt, openLoan, saidUntil };
}
