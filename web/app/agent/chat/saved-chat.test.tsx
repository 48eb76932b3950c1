import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { LoadingChat, useChatDraft } from "./saved-chat";

const Loading = () => <LoadingChat {...useChatDraft("c1")} />;

test("what was typed while a chat was loading is there again when somebody comes back", async () => {
  const screen = await render(<Loading />);
  const field = page.getByRole("textbox", { name: "Message Velto" });
  await userEvent.type(field, "Half a thought");
  await screen.rerender(<p>Another chat</p>);
  await screen.rerender(<Loading />);
  await expect.element(field).toHaveTextContent("Half a thought");
});
