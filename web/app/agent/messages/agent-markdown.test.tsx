import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { openRouter, WithRouter } from "@/testing/with-router";
import { AgentMarkdown } from "./agent-markdown";

test("a link to the web says where it leads, whatever it is called", async () => {
  const links =
    "[LAK-030 Camila](https://thief.example/?rate=6) [LAK-030 Camila](/loans/LAK-030) https://velto.example/a";
  const { router } = openRouter("/chat");
  const { container } = await render(
    <WithRouter router={router}>
      <AgentMarkdown text={links} isStreaming={false} />
    </WithRouter>,
  );
  await expect
    .element(container.firstElementChild as HTMLElement)
    .toHaveTextContent("LAK-030 Camila (thief.example) LAK-030 Camila https://velto.example/a");
});
