import { ConversationId, MembershipId, type Message, MessageId, Participant, ParticipantId } from "./records";
import type { ConversationInput, InboxViewer } from "./thread";

export const viewer: InboxViewer = { kind: "membership", membershipId: MembershipId.parse("nora") };

export const person = (id: string, conversationId = "c1", entity: object = { kind: "phone" }): Participant =>
  Participant.parse({
    id,
    conversationId,
    entity,
    createdAt: 0,
    name: id,
    email: "",
    phone: "",
    phoneNumber: "+16145550100",
  });

export const message = (id: string, fields: Partial<Message> = {}): Message => ({
  id: MessageId.parse(id),
  conversationId: ConversationId.parse("c1"),
  participantId: ParticipantId.parse("camila"),
  index: 0,
  createdAt: 1,
  updatedAt: 1,
  attachments: [],
  deliveryStatus: "delivered",
  body: id,
  ...fields,
});

/** A conversation of Nora with Camila. */
export const input = (id = "c1", fields: Partial<ConversationInput> = {}): ConversationInput => ({
  conversation: {
    id: ConversationId.parse(id),
    orgId: "org" as never,
    state: "active",
    createdAt: 0,
    updatedAt: 1,
  },
  participants: [person("nora", id, viewer), person("camila", id)],
  ...fields,
});
