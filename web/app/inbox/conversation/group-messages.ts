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

const DAY = 86_400_000;

/** Asked for each message of a thread: writing out both days would take longer than all the rest. */
const isSameDay = (a: number, b: number) => Math.abs(a - b) < DAY && new Date(a).getDate() === new Date(b).getDate();

/** Whether two messages stand apart; days are only asked for where the pause doesn't tell already. */
const areApart = (before: number, after: number) => after - before >= TIME_HEADER_GAP_MS || !isSameDay(before, after);

/** Runs of one sender, and within them what was written close together. */
export function groupMessages<Message extends Grouped>(messages: readonly Message[]): MessageGroup<Message>[] {
  const groups: MessageGroup<Message>[] = [];
  for (const [index, message] of messages.entries()) {
    const { id, participantId, createdAt } = message;
    const before = messages[index - 1];
    const showTimeHeader = !before || areApart(before.createdAt, createdAt);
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

const PART = 50;

/** Groups in parts that stay the same while messages come at either end. */
export function splitGroups<Message extends Grouped & { index: number }>(
  groups: readonly MessageGroup<Message>[],
): { key: number; groups: MessageGroup<Message>[] }[] {
  const parts: { key: number; groups: MessageGroup<Message>[] }[] = [];
  for (const group of groups) {
    const key = Math.floor(group.bubbleGroups[0]!.messages[0]!.index / PART);
    const last = parts.at(-1);
    if (last?.key === key) last.groups.push(group);
    else parts.push({ key, groups: [group] });
  }
  return parts;
}
