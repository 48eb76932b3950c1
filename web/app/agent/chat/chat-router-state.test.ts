import { expect, test } from "vitest";
import type { ChatDoc } from "./chat-context";
import { followRoute, type RouterDraft } from "./chat-router-state";

const chat = (id: string) => ({ _id: id, title: id }) as unknown as ChatDoc;
const typed = [{ type: "text", text: "Hi" }] as const;
const at = (state: RouterDraft) => [state.segment, state.draft?._id, state.typed?.length ?? 0];

test("the draft stays while it becomes a chat, and goes for any other", () => {
  const writing: RouterDraft = { segment: null, draft: chat("a"), typed, hasBegun: true };
  // Its first message: no draft is left, then its own address.
  const sent = followRoute(writing, null, undefined);
  expect(sent).toBe(writing);
  const onItsPage = followRoute(sent, "a", undefined);
  expect(at(onItsPage)).toEqual(["a", "a", 1]);
  expect(at(followRoute(onItsPage, "a", chat("b")))).toEqual(["a", "a", 1]);
  expect(at(followRoute(onItsPage, "other", chat("b")))).toEqual(["other", undefined, 0]);
  expect(at(followRoute(onItsPage, null, chat("b")))).toEqual([null, "b", 0]);
});

test("what was typed while the draft was being made stays in it", () => {
  const early: RouterDraft = { segment: null, draft: chat("pending"), typed };
  expect(at(followRoute(early, null, chat("a")))).toEqual([null, "a", 1]);
});

test("a draft that another computer has begun makes room for the next one, with what was typed here", () => {
  const writing: RouterDraft = { segment: null, draft: chat("a"), typed };
  const without = followRoute(writing, null, undefined);
  expect(at(without)).toEqual([null, undefined, 1]);
  expect(at(followRoute(without, null, chat("pending")))).toEqual([null, "pending", 1]);
  // It couldn't be made: asked again, it would fail again.
  const failed: RouterDraft = { segment: null, draft: chat("pending"), typed };
  expect(followRoute(failed, null, undefined)).toBe(failed);
});
