import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { openRouter, WithRouter } from "@/testing/with-router";
import { MessageResponse } from "./message-response";

test("a letter can't hold up the window", async () => {
  const letter = "*a_ ".repeat(25_000);
  const { container } = await render(
    <WithRouter router={openRouter("/my-loans").router}>
      <MessageResponse>{letter}</MessageResponse>
    </WithRouter>,
  );
  expect(container.textContent).toBe(letter);
});
