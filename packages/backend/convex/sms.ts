import { LONGEST, UPLOADS } from "@velto/definitions/limits";
import type { Doc } from "./_generated/dataModel";
import { memberQuery } from "./lib/functions";

const LIMITS = {
  maxAttachments: 1,
  maxAttachmentBytes: UPLOADS.smsMedia.bytes,
  contentTypes: [...UPLOADS.smsMedia.types],
  maxRecipients: 8,
  maxBodyLength: LONGEST.smsText,
};

/** What the member can send with, and how much waits unread. */
export const viewer = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ db, caller }) => {
    const membershipId = caller.membership._id;
    const [number, unread] = await Promise.all([
      db
        .query("telephonyNumbers")
        .withIndex("by_assignment_membershipId", (q) => q.eq("assignment.membershipId", membershipId))
        .first(),
      db
        .query("inboxItems")
        .withIndex("by_membershipId_archived_isUnread", (q) =>
          q.eq("membershipId", membershipId).eq("archived", false).eq("isUnread", true),
        )
        .filter((q) => q.eq(q.field("kind"), "message"))
        .collect(),
    ]);
    const sendDisabledReason = disabledReason(number);
    return {
      membershipId,
      number: number && { id: number._id, phoneNumber: number.number, ready: isReady(number) },
      canSend: sendDisabledReason === null,
      sendDisabledReason,
      limits: LIMITS,
      unreadConversationCount: unread.length,
      unreadMessageCount: unread.reduce((sum, item) => sum + item.unreadCount, 0),
    };
  },
});

const isReady = ({ enabled, smsReady }: Doc<"telephonyNumbers">) => enabled && smsReady;

export function disabledReason(number: Doc<"telephonyNumbers"> | null): string | null {
  if (!number) return "You need a phone number to send messages.";
  return isReady(number) ? null : "Your phone number isn't ready for messages yet.";
}
