import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

export type InboxItem = FunctionReturnType<typeof api.inbox.list>["page"][number];
export type SmsRow = NonNullable<FunctionReturnType<typeof api.sms.get>>;
export type SmsMessageRow = SmsRow["messages"][number];
export type SmsViewer = Omit<
  FunctionReturnType<typeof api.sms.viewer>,
  "unreadConversationCount" | "unreadMessageCount"
>;
export type EmailThread = NonNullable<FunctionReturnType<typeof api.emailThreads.get>>;

/** The text messages' part of the list. */
export const smsRows = (items: readonly InboxItem[]): SmsRow[] =>
  items.flatMap(({ kind, row }) => (kind === "message" ? [row] : []));
