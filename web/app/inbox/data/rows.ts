import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

export type InboxItem = FunctionReturnType<typeof api.inbox.list>["page"][number];
export type SmsRow = NonNullable<FunctionReturnType<typeof api.sms.get>>;
export type SmsMessageRow = SmsRow["messages"][number];
export type SmsViewer = FunctionReturnType<typeof api.sms.viewer>;
export type EmailThread = NonNullable<FunctionReturnType<typeof api.emailThreads.get>>;

/** The text messages' part of the list. */
export const smsRows = (items: readonly InboxItem[]): SmsRow[] =>
  items.flatMap(({ kind, row }) => (kind === "message" ? [row] : []));

const shownRows = new WeakMap<SmsRow["conversation"], SmsRow>();

/**
 * The row to render: the previous object as long as only its stored draft is newer. Typed text is shown as it is typed,
 * and storing it must not render the screen again.
 */
export function shownRow(row: SmsRow): SmsRow {
  const known = shownRows.get(row.conversation);
  const names = Object.keys(row) as (keyof SmsRow)[];
  if (known && names.every((name) => name === "draft" || row[name] === known[name])) return known;
  shownRows.set(row.conversation, row);
  return row;
}

const shownItems = new WeakMap<SmsRow, InboxItem>();

/** The same for an entry of the list. */
export function shownItem(entry: InboxItem): InboxItem {
  if (entry.kind === "email") return entry;
  const row = shownRow(entry.row);
  const known = shownItems.get(row);
  if (known?.item === entry.item) return known;
  shownItems.set(row, entry);
  return entry;
}
