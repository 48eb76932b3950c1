// Rows as the backend hands them out, read into records.
import * as z from "zod/mini";
import { Conversation, ConversationDraft, Message, Participant } from "./records";
import type { ConversationInput, ReadState } from "./thread";

type Row = { _id: string };

export interface SmsRow {
  conversation: Row & { providerId?: string };
  participants: readonly Row[];
  messages: readonly Row[];
  read: ReadState;
  draft: { updatedAt: number };
}

/** A row stays the same object until the backend sends another one, and is read once. */
function readOnce<Record extends object>(read: (row: Row) => Record): (row: Row) => Record {
  const known = new WeakMap<Row, Record>();
  return (row) => {
    const record = known.get(row) ?? read(row);
    known.set(row, record);
    return record;
  };
}

export const smsMessage = readOnce((row) => Message.parse({ ...row, id: row._id }));

export const smsParticipant = readOnce((row) => Participant.parse({ ...row, id: row._id }));

export const smsConversation = readOnce((row: Row & { providerId?: string }) =>
  Conversation.parse({ ...row, id: row._id, providerId: row.providerId || undefined }),
);

type OnRefused = (row: Row, reason: unknown) => void;

/** Reads each row by itself: one that doesn't fit is told of and left out, its neighbours stay. */
export function readEach<Record extends object>(
  rows: readonly Row[],
  read: (row: Row) => Record,
  onRefused: OnRefused,
): Record[] {
  return rows.flatMap((row) => {
    try {
      return read(row);
    } catch (error) {
      onRefused(row, error);
      return [];
    }
  });
}

/** Rows of the conversation that can be read; each other one is told of and left out. */
export function readOwn<Record extends { conversationId: string }>(
  conversationId: string,
  rows: readonly Row[],
  read: (row: Row) => Record,
  onRefused: OnRefused,
): Record[] {
  const readRow = (row: Row) => {
    const record = read(row);
    if (record.conversationId !== conversationId) throw new Error("It belongs to a different conversation.");
    return record;
  };
  return readEach(rows, readRow, onRefused);
}

export function smsInput(row: SmsRow, onRefused: OnRefused): ConversationInput {
  const conversation = smsConversation(row.conversation);
  return {
    conversation,
    participants: readOwn(conversation.id, row.participants, smsParticipant, onRefused),
    messages: readOwn(conversation.id, row.messages, smsMessage, onRefused),
    draft: ConversationDraft.parse(row.draft),
    draftUpdatedAt: row.draft.updatedAt,
    read: row.read,
  };
}

/** The reason why a row can't be read, without the row's contents. */
export const reasonOf = (error: unknown): string =>
  error instanceof z.core.$ZodError
    ? error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`).join("; ")
    : error instanceof Error
      ? error.message
      : "unreadable";
