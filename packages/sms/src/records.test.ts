import { expect, it } from "vitest";
import { isReactionValue, ReactionCommand, ReactionPartIndex } from "./reactions";
import { E164Number } from "./records";
import { readEach, smsConversation, smsMessage } from "./rows";

const row = {
  _id: "m1",
  _creationTime: 5,
  conversationId: "c1",
  participantId: "p1",
  index: 0,
  createdAt: 5,
  updatedAt: 5,
  attachments: [],
  deliveryStatus: "send",
  providerParts: [],
};

it.each([
  ["+12", true],
  ["+123456789012345", true],
  ["+1", false],
  ["+012345", false],
  ["12345", false],
  ["+1 234", false],
  ["+1234567890123456", false],
  ["+12345\n", false],
])("takes %j for a number: %s", (text, isNumber) => {
  expect(E164Number.safeParse(text).success).toBe(isNumber);
});

it.each([
  ["like", true],
  ["Like", false],
  ["like ", false],
  ["constructor", false],
  ["😂", true],
  ["😂😂", false],
  ["👍🏽", true],
  ["👩‍👩‍👧‍👦", true],
  ["🇺🇸", true],
  ["", false],
])("takes %j for a reaction: %s", (text, isReaction) => {
  expect(isReactionValue(text)).toBe(isReaction);
  expect(ReactionCommand.safeParse(`-${text}`).success).toBe(isReaction);
  expect(ReactionCommand.safeParse(`--${text}`).success).toBe(false);
});

it("counts the parts of a message in whole numbers", () => {
  expect([0, -1, 1.5].map((index) => ReactionPartIndex.safeParse(index).success)).toEqual([true, false, false]);
});

it("reads a conversation that the provider doesn't know yet", () => {
  const conversation = { _id: "c1", orgId: "o1", state: "initializing", createdAt: 1, updatedAt: 1, providerId: "" };
  expect(smsConversation(conversation)).toEqual({
    id: "c1",
    orgId: "o1",
    state: "initializing",
    createdAt: 1,
    updatedAt: 1,
    providerId: undefined,
  });
  expect(() => smsConversation({ ...conversation, state: "paused" } as never)).toThrow("invalid_value");
});

it("tells one bad row apart from its neighbours", () => {
  const media = { contentType: "", externalId: "e", filename: "", size: 0, storageId: "s" };
  const rows = [
    row,
    { ...row, _id: "null text", body: null },
    { ...row, _id: "reaction", reactions: [{ partIndex: 0, participantId: "p1", reaction: "wow", updatedAt: 1 }] },
    { ...row, _id: "no address", attachments: [{ ...media, url: "" }] },
    { ...row, _id: "m2", attachments: [{ ...media, url: null }], reactions: [] },
  ];
  const refused: string[] = [];
  const read = readEach(rows, smsMessage, ({ _id }) => refused.push(_id));
  expect(read.map(({ id }) => id)).toEqual(["m1", "m2"]);
  expect(refused).toEqual(["null text", "reaction", "no address"]);
  expect(read[0]).not.toHaveProperty("providerParts");
});
