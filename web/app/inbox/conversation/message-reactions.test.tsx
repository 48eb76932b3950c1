import type { StoredMessageView } from "@velto/sms/views";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MessageThread } from "./message-thread";

const AT = new Date(2026, 5, 1, 12).getTime();
const reaction = (name: string, isFromViewer = false, count = 1) => ({
  reaction: name,
  emoji: name,
  count,
  isFromViewer,
  partIndex: 0,
  names: isFromViewer ? ["You"] : ["Camila"],
});
const message = (id: string, more: object) =>
  ({
    id,
    participantId: id,
    createdAt: AT,
    updatedAt: AT,
    index: 0,
    attachments: [],
    reactions: [],
    body: id,
    deliveryStatus: "read",
    isFromViewer: false,
    sender: { name: "Camila" },
    ...more,
  }) as unknown as StoredMessageView;

test("only a received message that the line can react to offers reactions, and the own one is taken back", async () => {
  const reactionTarget = { from_number: "+15035550152", message_handle: "h" };
  const messages = [
    message("Hello", {
      reactionTarget,
      reactions: [reaction("like", false, 2), reaction("😂"), reaction("love", true)],
    }),
    message("No target", {}),
    message("Mine", { reactionTarget, isFromViewer: true }),
  ];
  const chosen: unknown[] = [];
  await render(
    <div style={{ height: 700, display: "flex", flexDirection: "column" }}>
      <MessageThread
        messages={messages}
        isGroupChat={false}
        onLoadMore={() => {}}
        onReact={({ id }, value, part) => chosen.push([id, value, part])}
      />
    </div>,
  );
  const chips = page.getByRole("img", { name: "Reactions: like: Camila; 😂: Camila; love: You" });
  await expect.element(chips).toHaveTextContent("2+1");
  const choose = async (name: string) => {
    await page.getByRole("button", { name: "Add Reaction" }).click();
    await page.getByRole("button", { name }).click();
    await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  };
  await choose("React with like");
  await choose("React with love");
  await choose("Remove Reaction");
  expect(chosen).toEqual([
    ["Hello", "like", 0],
    ["Hello", "-love", 0],
    ["Hello", "-love", 0],
  ]);
});
