import { BUBBLE_GROUP_SPAN_MS, TIME_HEADER_GAP_MS } from "@velto/ui/lib/messages/sms-thread";

interface Grouped {
  id: string;
  participantId: string;
  createdAt: number;
}

export interface BubbleGroup<Message> {
  messages: Message[];
  /** A day and a time stand above it. */
  showTimeHeader: boolean;
}

export interface MessageGroup<Message> {
  id: string;
  participantId: string;
  bubbleGroups: BubbleGroup<Message>[];
}

const DAY = 86_400_000;

/**
 * A cheap test first: it runs for each message of a thread, and formatting both days would take longer than all the
 * rest.
 */
const isSameDay = (a: number, b: number) => Math.abs(a - b) < DAY && new Date(a).getDate() === new Date(b).getDate();

/** Whether two messages are shown apart; days are compared only if the pause between them is short. */
const areApart = (before: number, after: number) => after - before >= TIME_HEADER_GAP_MS || !isSameDay(before, after);

/** Runs of one sender, and within them what was written close together. `lastAt` is when the message before them came. */
export function groupMessages<Message extends Grouped>(
  messages: readonly Message[],
  lastAt?: number,
): MessageGroup<Message>[] {
  const groups: MessageGroup<Message>[] = [];
  for (const message of messages) {
    const { id, participantId, createdAt } = message;
    const showTimeHeader = lastAt === undefined || areApart(lastAt, createdAt);
    let group = groups.at(-1);
    if (group?.participantId !== participantId) {
      group = { id, participantId, bubbleGroups: [] };
      groups.push(group);
    }
    const bubbles = group.bubbleGroups.at(-1);
    const isClose = bubbles && createdAt - bubbles.messages[0]!.createdAt <= BUBBLE_GROUP_SPAN_MS;
    if (isClose && !showTimeHeader) bubbles.messages.push(message);
    else group.bubbleGroups.push({ messages: [message], showTimeHeader });
    lastAt = createdAt;
  }
  return groups;
}

const PART = 50;

export interface ThreadPart<Message> {
  key: number;
  messages: Message[];
  /** When the message before it came. */
  lastAt: number | undefined;
}

/**
 * Splits the thread into parts that stay the same while messages are added at either end. A run of messages by one
 * sender is never cut.
 */
export function splitMessages<Message extends Grouped & { index: number }>(
  messages: readonly Message[],
): ThreadPart<Message>[] {
  const parts: ThreadPart<Message>[] = [];
  let before: Message | undefined;
  let part: ThreadPart<Message> | undefined;
  for (const message of messages) {
    const key = Math.floor(message.index / PART);
    if (!part || (part.key !== key && before?.participantId !== message.participantId))
      parts.push((part = { key, messages: [], lastAt: before?.createdAt }));
    part.messages.push(message);
    before = message;
  }
  return parts;
}
