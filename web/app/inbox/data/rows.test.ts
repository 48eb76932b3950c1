import { expect, test } from "vitest";
import { type InboxItem, shownItem } from "./rows";

test("an entry stays the same for the screen while only its draft is stored", () => {
  const [conversation, item] = [{ _id: "c" }, { _id: "i" }];
  const entry = (body: string, changes: object = {}) =>
    ({ kind: "message", item, row: { conversation, draft: { body }, isUnread: false, ...changes } }) as never;
  const shown: InboxItem = shownItem(entry("Hel"));
  expect(shownItem(entry("Hello"))).toBe(shown);
  const unread = entry("Hello", { isUnread: true });
  expect(shownItem(unread)).toBe(unread);
});
