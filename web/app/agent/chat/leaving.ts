import { withoutSent } from "@/lib/data/drafts";

/**
 * By chat, the message that this window is sending. Until the agent has it, it stands before what is typed and unsent, in case
 * the program ends.
 */
export const leaving = new Map<string | undefined, string>();

export const withLeaving = (chatId: string | undefined, typed: string): string =>
  [leaving.get(chatId), typed].filter(Boolean).join("\n");

export const withoutLeaving = (chatId: string | undefined, unsent: string): string =>
  withoutSent(leaving.get(chatId) ?? "")(unsent).replace(/^\n/, "");
