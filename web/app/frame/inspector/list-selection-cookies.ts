import { readCookie, writeCookie } from "@velto/ui/lib/cookies";

/** Lists that come back with the item last picked, by the search parameter that holds it. */
export const LIST_SELECTION_COOKIES = {
  callId: "calls_selected_call",
  conversationId: "messages_selected_conversation",
  meetingId: "meetings_selected_meeting",
  notificationId: "inbox_selected_notification",
} as const;

export type ListSelectionKey = keyof typeof LIST_SELECTION_COOKIES;

/** Seven days, in seconds. */
export const LIST_SELECTION_COOKIE_MAX_AGE = 604_800;

export const readListSelection = (key: ListSelectionKey): string => readCookie(LIST_SELECTION_COOKIES[key]);

/** Another organisation's lists hold none of these items. */
export function forgetListSelections(): void {
  for (const name of Object.values(LIST_SELECTION_COOKIES)) writeCookie(name, "", { maxAge: 0, sameSite: "lax" });
}

/** A row that is still being saved has an id of its own for a moment only; it isn't worth remembering. */
const isPending = (id: string) => /^pending[-:]/.test(id);

export function rememberListSelection(key: ListSelectionKey, id: string): void {
  if (isPending(id)) return;
  writeCookie(LIST_SELECTION_COOKIES[key], id, { maxAge: LIST_SELECTION_COOKIE_MAX_AGE, sameSite: "lax" });
}
