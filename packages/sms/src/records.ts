// What the inbox knows of a conversation. Rows of the backend are read into these records before anything works with them;
// fields that aren't named here are left out, nothing is repaired.
import * as z from "zod/mini";
import { ReactionCommand, ReactionPartIndex, ReactionValue } from "./reactions";

const text = () => z.string().check(z.minLength(1));

export const OrganizationId = text().brand<"OrganizationId">();
export type OrganizationId = z.infer<typeof OrganizationId>;
export const ConversationId = text().brand<"ConversationId">();
export type ConversationId = z.infer<typeof ConversationId>;
export const ConversationProviderId = text().brand<"ConversationProviderId">();
export type ConversationProviderId = z.infer<typeof ConversationProviderId>;
export const ParticipantId = text().brand<"ParticipantId">();
export type ParticipantId = z.infer<typeof ParticipantId>;
export const ContactId = text().brand<"ContactId">();
export type ContactId = z.infer<typeof ContactId>;
export const MembershipId = text().brand<"MembershipId">();
export type MembershipId = z.infer<typeof MembershipId>;
export const MessageId = text().brand<"MessageId">();
export type MessageId = z.infer<typeof MessageId>;
export const MessageExternalId = text().brand<"MessageExternalId">();
export type MessageExternalId = z.infer<typeof MessageExternalId>;
export const MessageMediaExternalId = text().brand<"MessageMediaExternalId">();
export type MessageMediaExternalId = z.infer<typeof MessageMediaExternalId>;
export const MediaStorageId = text().brand<"MediaStorageId">();
export type MediaStorageId = z.infer<typeof MediaStorageId>;

export const E164Number = z
  .string()
  .check(z.regex(/^\+[1-9]\d{1,14}$/))
  .brand<"E164Number">();
export type E164Number = z.infer<typeof E164Number>;

export const ConversationState = z.enum(["initializing", "active", "inactive", "closed"]);
export type ConversationState = z.infer<typeof ConversationState>;

export const Conversation = z.object({
  createdAt: z.number(),
  id: ConversationId,
  orgId: OrganizationId,
  /** Absent until the provider knows the conversation. */
  providerId: z.optional(ConversationProviderId),
  state: ConversationState,
  updatedAt: z.number(),
});
export type Conversation = z.infer<typeof Conversation>;

export const ParticipantEntity = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("phone") }),
  z.object({ kind: z.literal("contact"), contactId: ContactId }),
  z.object({ kind: z.literal("membership"), membershipId: MembershipId }),
]);
export type ParticipantEntity = z.infer<typeof ParticipantEntity>;
export type ParticipantKind = ParticipantEntity["kind"];

export const Participant = z.object({
  conversationId: ConversationId,
  createdAt: z.number(),
  email: z.string(),
  entity: ParticipantEntity,
  id: ParticipantId,
  name: z.string(),
  phone: z.string(),
  phoneNumber: E164Number,
});
export type Participant = z.infer<typeof Participant>;

/** Only received messages that the line can react to have one. */
export const ReactionTarget = z.object({ from_number: E164Number, message_handle: text() });
export type ReactionTarget = z.infer<typeof ReactionTarget>;

export const MessageReaction = z.object({
  partIndex: ReactionPartIndex,
  participantId: ParticipantId,
  /** Null says that it was taken back, so that a late, older one doesn't return. */
  reaction: z.nullable(ReactionValue),
  updatedAt: z.number(),
});
export type MessageReaction = z.infer<typeof MessageReaction>;

export const ProviderReactionCommand = z.object({
  from_number: E164Number,
  message_handle: text(),
  part_index: z.optional(ReactionPartIndex),
  reaction: ReactionCommand,
});
export const ProviderReactionReply = z.object({
  message: z.string(),
  message_handle: text(),
  reaction: ReactionCommand,
  status: z.literal("OK"),
});

export const MessageDeliveryStatus = z.enum(["send", "delivered", "read", "failed", "undelivered"]);
export type MessageDeliveryStatus = z.infer<typeof MessageDeliveryStatus>;

export const MessageMedia = z.object({
  contentType: z.string(),
  externalId: MessageMediaExternalId,
  filename: z.string(),
  partIndex: z.optional(ReactionPartIndex),
  size: z.number(),
  storageId: MediaStorageId,
  /** Null when the stored file is gone. */
  url: z.nullable(text()),
});
export type MessageMedia = z.infer<typeof MessageMedia>;

export const Message = z.object({
  attachments: z.array(MessageMedia),
  attempt: z.optional(z.number()),
  body: z.optional(z.string()),
  bodyPartIndex: z.optional(ReactionPartIndex),
  /** Ties the stored message to what its sender still shows as being sent. */
  clientMessageId: z.optional(z.string()),
  conversationId: ConversationId,
  createdAt: z.number(),
  deliveryStatus: MessageDeliveryStatus,
  externalId: z.optional(MessageExternalId),
  id: MessageId,
  /** Its place in the conversation. */
  index: z.number(),
  legacyMediaUnavailable: z.optional(
    z.array(z.object({ filename: z.string(), storageKey: z.optional(z.string()), reason: z.string() })),
  ),
  participantId: ParticipantId,
  reactionTarget: z.optional(ReactionTarget),
  reactions: z.optional(z.array(MessageReaction)),
  submissionState: z.optional(z.enum(["queued", "dispatching", "uncertain", "accepted", "failed"])),
  submitError: z.optional(z.string()),
  updatedAt: z.number(),
});
export type Message = z.infer<typeof Message>;

export const ConversationDraft = z.object({ body: z.string(), attachments: z.array(MessageMedia) });
export type ConversationDraft = z.infer<typeof ConversationDraft>;
