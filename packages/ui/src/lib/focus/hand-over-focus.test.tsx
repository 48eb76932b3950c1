import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { handOverFocus } from "./hand-over-focus";

test("what is out of view comes into it for the keyboard, and moves nothing under the mouse", async () => {
  const { container } = await render(
    <>
      <div data-testid="list" style={{ height: 100, overflow: "auto" }}>
        <button type="button">Next</button>
        <div style={{ height: 1000 }} />
      </div>
      <button type="button" onClick={({ currentTarget }) => handOverFocus(currentTarget, next().element())}>
        Clear
      </button>
    </>,
  );
  const next = () => page.getByRole("button", { name: "Next" });
  const clear = page.getByRole("button", { name: "Clear" });
  const list = container.firstElementChild!;
  list.scrollTop = 500;
  await userEvent.click(clear);
  await expect.element(next()).toHaveFocus();
  expect(list.scrollTop).toBe(500);

  await userEvent.tab();
  await expect.element(clear).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(next()).toHaveFocus();
  expect(list.scrollTop).toBeLessThan(100);
});
