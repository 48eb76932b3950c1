import { api } from "@velto/backend/convex/_generated/api";
import { readCookie, writeCookie } from "@velto/ui/lib/browser/cookies";
import { cachedResult } from "@/lib/data/query-client";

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

/** The member who made the picks: colleagues who use the same computer may not even open those records. */
const MEMBER_COOKIE = "list_selections_member";
const currentMember = () => cachedResult(api.organizationMemberships.getSelf, {})?._id ?? "";
const areOwn = () => readCookie(MEMBER_COOKIE) === currentMember();

export const readListSelection = (key: ListSelectionKey): string =>
  areOwn() ? readCookie(LIST_SELECTION_COOKIES[key]) : "";

const KEPT = { maxAge: LIST_SELECTION_COOKIE_MAX_AGE, sameSite: "lax" } as const;

/** Another organisation's lists hold none of these items. */
export function forgetListSelections(): void {
  for (const name of [MEMBER_COOKIE, ...Object.values(LIST_SELECTION_COOKIES)])
    writeCookie(name, "", { maxAge: 0, sameSite: "lax" });
}

/** A row that is still being saved has an id of its own for a moment only; it isn't worth remembering. */
const isPending = (id: string) => /^pending[-:]/.test(id);

export function rememberListSelection(key: ListSelectionKey, id: string): void {
  if (isPending(id)) return;
  if (!areOwn()) forgetListSelections();
  writeCookie(MEMBER_COOKIE, currentMember(), KEPT);
  writeCookie(LIST_SELECTION_COOKIES[key], id, KEPT);
}
