import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { openRouter, WithRouter } from "@/testing/with-router";
import { useKey } from "@/lib/keys/use-key";
import { Navigator } from "./navigator";

test("two keys open a screen, but not while someone types or hesitates", async () => {
  const { router, go } = openRouter("/tasks");
  const path = () => router.state().location.pathname;
  function Screen() {
    useKey("F", () => go("/meetings"));
    return null;
  }
  await render(
    <WithRouter router={router}>
      <input aria-label="Note" />
      <div role="listbox" aria-label="Type" tabIndex={0}>
        Gift of Cash
      </div>
      <button type="button" role="combobox" aria-label="Stage" aria-expanded={false} aria-controls="stages" />
      <Navigator />
      <Screen />
    </WithRouter>,
  );
  const choice = page.getByText("My Loans");

  // "Gift of Cash" is looked for by its first letters too.
  for (const name of ["Note", "Type"]) {
    await userEvent.click(page.getByLabelText(name));
    await userEvent.keyboard("gi");
    expect(path()).toBe("/tasks");
  }
  // Its "g" was no key of the page.
  await userEvent.click(page.getByLabelText("Note"));
  await userEvent.keyboard("g{Tab}{Tab}i");
  expect(path()).toBe("/tasks");
  await expect.element(choice).not.toBeInTheDocument();
  (document.activeElement as HTMLElement).blur();

  await userEvent.keyboard("g");
  await expect.element(choice).toBeVisible();
  await expect.element(choice, { timeout: 3000 }).not.toBeInTheDocument();
  await userEvent.keyboard("i");
  expect(path()).toBe("/tasks");

  // A picker that has just been used still takes the letters.
  (page.getByLabelText("Stage").element() as HTMLElement).focus();
  await userEvent.keyboard("{Escape}gi");
  expect(path()).toBe("/inbox");
  await userEvent.keyboard("f");
  expect(path()).toBe("/meetings");
  await expect.element(choice).not.toBeInTheDocument();
});
