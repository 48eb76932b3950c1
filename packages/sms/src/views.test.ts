import { expect, it } from "vitest";
import { createActor } from "xstate";
import { inboxMachine } from "./inbox-machine";
import type { MessageReaction, ParticipantId } from "./records";
import { input, message, person, viewer } from "./testing.support";
import type { ConversationInput } from "./thread";
import { getFileTypeLabel, getReactionViews, selectConversationList, selectInbox } from "./views";

it.each([
  ["IMAGE/JPEG; charset=binary", "x.png", "JPG"],
  ["constructor", "scan.2024.PDF", "PDF"],
  ["", ".hidden", "File"],
  ["", "a.tar.gz", "GZ"],
  ["", "folder.old\\scan", "File"],
  ["", " C:\\files\\report.docx ", "DOCX"],
  ["", "a.abcdefghijk", "File"],
])("calls a %j named %j %s", (contentType, filename, label) => {
  expect(getFileTypeLabel({ contentType, filename })).toBe(label);
});

it("groups reactions by part and value", () => {
  const react = (participantId: string, reaction: string | null, partIndex = 0) =>
    ({ partIndex, participantId, reaction, updatedAt: 1 }) as MessageReaction;
  const reactions = [
    ...[react("camila", "like"), react("mateo", null), react("left", "like"), react("nora", "love")],
    ...[react("nobody", "like", 1), react("gone", "😂")],
  ];
  const views = getReactionViews(reactions, [person("camila"), person("left")], ["nora", "gone"] as ParticipantId[]);
  expect(views).toEqual([
    { count: 2, emoji: "👍", isFromViewer: false, names: ["camila", "left"], partIndex: 0, reaction: "like" },
    { count: 1, emoji: "❤️", isFromViewer: true, names: ["You"], partIndex: 0, reaction: "love" },
    { count: 1, emoji: "👍", isFromViewer: false, names: ["Unknown Participant"], partIndex: 1, reaction: "like" },
    { count: 1, emoji: "😂", isFromViewer: true, names: ["You"], partIndex: 0, reaction: "😂" },
  ]);
});

it("lists conversations by what happened last, and finds them by name, number and text", () => {
  const texts = [message("m1", { createdAt: 50, index: 1, body: "The *gift* letter" })];
  const conversations: ConversationInput[] = [
    input("b"),
    input("a"),
    { ...input("c1"), messages: texts },
    input("closed", { read: { markedUnread: true } }),
  ];
  conversations[3]!.conversation = { ...conversations[3]!.conversation, state: "closed" };
  const actor = createActor(inboxMachine, { input: { viewer, conversations } }).start();
  const list = (options?: object) => selectConversationList(actor.getSnapshot(), options).map(({ id }) => id);
  expect(list()).toEqual(["c1", "a", "b", "closed"]);
  expect(list({ status: "closed" })).toEqual(["closed"]);
  expect(list({ status: "open", unreadOnly: true })).toEqual(["c1"]);
  expect(list({ query: " GIFT " })).toEqual(["c1"]);
  expect(list({ query: "camila" })).toHaveLength(4);

  const view = selectInbox(actor.getSnapshot());
  expect(view).toMatchObject({ unreadConversationCount: 2, unreadMessageCount: 1, selectedConversation: null });
  expect(view.conversations[1]).toMatchObject({ preview: null, lastActivityAt: 0, title: "camila" });

  actor.send({ type: "draft.change", conversationId: "c1" as never, draft: { body: "Thanks", attachments: [] } });
  actor.send({ type: "draft.send", conversationId: "c1" as never, clientMessageId: "s", at: 50 });
  expect(selectInbox(actor.getSnapshot()).conversations[0]).toMatchObject({
    preview: { kind: "outbox", message: { body: "Thanks", isFromViewer: true } },
    pendingCount: 1,
  });
});
