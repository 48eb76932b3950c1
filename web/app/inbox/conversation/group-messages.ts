import { BUBBLE_GROUP_SPAN_MS, TIME_HEADER_GAP_MS } from "@velto/ui/lib/sms-thread";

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

const isSameDay = (a: number, b: number) => new Date(a).toDateString() === new Date(b).toDateString();

/** Runs of one sender, and within them what was written close together. */
export function groupMessages<Message extends Grouped>(messages: readonly Message[]): MessageGroup<Message>[] {
  const groups: MessageGroup<Message>[] = [];
  for (const [index, message] of messages.entries()) {
    const { id, participantId, createdAt } = message;
    const before = messages[index - 1];
    const showTimeHeader =
      !before || !isSameDay(before.createdAt, createdAt) || createdAt - before.createdAt >= TIME_HEADER_GAP_MS;
    let group = groups.at(-1);
    if (group?.participantId !== participantId) {
      group = { id, participantId, bubbleGroups: [] };
      groups.push(group);
    }
    const bubbles = group.bubbleGroups.at(-1);
    const isClose = bubbles && createdAt - bubbles.messages[0]!.createdAt <= BUBBLE_GROUP_SPAN_MS;
    if (isClose && !showTimeHeader) bubbles.messages.push(message);
    else group.bubbleGroups.push({ messages: [message], showTimeHeader });
  }
  return groups;
}
