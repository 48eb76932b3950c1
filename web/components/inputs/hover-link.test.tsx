import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { openRouter, WithRouter } from "@/testing/with-router";
import { HoverLink } from "./hover-link";

test("a screen begins to load when the pointer rests on its link, not when it passes", async () => {
  const { router } = openRouter("/my-loans");
  const preload = vi.spyOn(router, "preload");
  await render(
    <WithRouter router={router}>
      <HoverLink href="/loans/NL-1">Whitfield</HoverLink>
      <p>Elsewhere</p>
    </WithRouter>,
  );
  const link = page.getByRole("link").element();
  link.dispatchEvent(new MouseEvent("mouseover", { bubbles: true }));
  link.dispatchEvent(new MouseEvent("mouseout", { bubbles: true, relatedTarget: document.body }));
  await new Promise((resolve) => setTimeout(resolve, 120));
  expect(preload).not.toHaveBeenCalled();

  // The pointer may already be at the place of the link, and then wouldn't move at all.
  await userEvent.hover(page.getByText("Elsewhere"));
  await userEvent.hover(page.getByRole("link"));
  await expect.poll(() => preload.mock.calls.map(([to]) => to.pathname)).toEqual(["/loans/NL-1"]);
});
