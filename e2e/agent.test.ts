import { afterAll, beforeAll, expect, test } from "vitest";
import { Program } from "./program";

const program = new Program();

beforeAll(() => program.start());
afterAll(() => program.remove());

test("a change that the agent proposes waits for consent, also when the window starts anew", async () => {
  const window = await program.signIn("admin");
  const chats = window.locator('a[href="/chat"]').first();
  await chats.click();
  await window.getByRole("textbox", { name: "Message", exact: true }).click();
  // In the place of the draft that was left there.
  await window.keyboard.press("Control+A");
  await window.keyboard.insertText("Choose 6.25 for LAK-030");
  await window.keyboard.press("Enter");
  const approve = window.getByRole("button", { name: "Approve" });
  await approve.waitFor();

  await window.reload();
  await chats.click();
  await window.getByRole("link", { name: "Choose 6.25 for LAK-030" }).first().click();
  await approve.click();
  // Screen readers are told of it in a place of its own.
  await window.getByText("has a rate of 6.25% now.").first().waitFor();
  expect(await approve.count()).toBe(0);
});
