import { useState } from "react";
import { expect, it, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { typeAhead, useFirstField } from "./type-ahead";

function Person({ id }: { id: string }) {
  const [name, setName] = useState("New");
  return (
    <input ref={useFirstField(id)} aria-label="First" value={name} onChange={({ target }) => setName(target.value)} />
  );
}

it("gives a new record's first field what was typed before it came, and the page's keys nothing", async () => {
  const onKey = vi.fn();
  const { rerender } = await render(<button onKeyDown={onKey}>Add</button>);
  page.getByRole("button").element().focus();
  const typed = typeAhead("First name");
  await userEvent.keyboard("Kath");
  // As when the member looks the name up in another window.
  document.activeElement!.dispatchEvent(new FocusEvent("blur"));
  await userEvent.keyboard("erine");
  typed.into("kate");
  await rerender(<Person id="kate" />);
  await expect.element(page.getByRole("textbox", { name: "First", exact: true })).toHaveValue("Katherine");
  expect(onKey).not.toHaveBeenCalled();

  // Untyped, the next one is selected as a whole. It comes before the answer that names it.
  typeAhead("First name").into("kate");
  await userEvent.keyboard("Matthew");
  await expect.element(page.getByRole("textbox", { name: "First", exact: true })).toHaveValue("Matthew");
});

it("leaves the focus where the member has gone meanwhile, and keeps what was typed before", async () => {
  await render(<input aria-label="Note" />);
  const typed = typeAhead("First name");
  await userEvent.keyboard("Katherine");
  await page.getByRole("textbox", { name: "Note" }).click();
  typed.into("kate");
  await render(<Person id="kate" />);
  await expect.element(page.getByRole("textbox", { name: "First" })).toHaveValue("Katherine");
  await expect.element(page.getByRole("textbox", { name: "Note" })).toHaveFocus();
});

it("keeps the letters of somebody who clicked twice, though the new row has moved the button away", async () => {
  function People() {
    const [hasRow, setRow] = useState(false);
    const add = () => {
      setRow(true);
      typeAhead("First name");
    };
    return (
      <>
        {hasRow && <p style={{ height: 60 }}>New</p>}
        <button type="button" onClick={add}>
          Add
        </button>
      </>
    );
  }
  await render(<People />);
  await page.getByRole("button").dblClick();
  await userEvent.keyboard("Ana");
  await expect.element(page.getByLabelText("First name")).toHaveValue("Ana");
});
