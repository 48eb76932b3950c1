import { createActor } from "xstate";
import type { Message } from "@velto/sms/records";

const message = (index: number) =>
  ({
    id: `m${index}`,
    conversationId: "c",
    participantId: "camila",
    index,
    createdAt: index,
    updatedAt: index,
    attachments: [],
    deliveryStatus: "read",
    body: "Uploading it now.",
    attempt: 1,
  }) as unknown as Message;

const best = (run: () => void) => {
  const times = Array.from({ length: 15 }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return Math.min(...times);
};

/** What the inbox does at each change of focus, and for each message that comes. */
export async function run() {
  const { inboxMachine } = await import("@velto/sms/inbox-machine");
  const { selectInbox } = await import("@velto/sms/views");
  const messages = Array.from({ length: 5000 }, (_, index) => message(index));
  const conversation = { id: "c", orgId: "o", state: "active", createdAt: 0, updatedAt: 0 };
  const start = { conversation, messages } as never;
  const viewer = { kind: "membership", membershipId: "nora" } as never;
  const inbox = createActor(inboxMachine, { input: { viewer, conversations: [start] } }).start();
  const take = (taken: Message[]) => {
    const event = { type: "messages.synced", at: 0, messages: taken } as const;
    inbox.send({ type: "conversation.event", conversationId: "c" as never, event });
    selectInbox(inbox.getSnapshot());
  };

  const again = Array.from({ length: 15 }, () => structuredClone(messages));
  const known = best(() => take(again.pop()!));
  let next = 5000;
  const one = best(() => take([message(next++)]));
  return [
    { name: "5,000 known messages taken in again", value: `${known.toFixed(2)} ms`, goal: "under 5 ms", ok: known < 5 },
    { name: "a new message into 5,000", value: `${one.toFixed(2)} ms`, goal: "under 1 ms", ok: one < 1 },
  ];
}
