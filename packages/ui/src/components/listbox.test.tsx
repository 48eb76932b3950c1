import { useState } from "react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { userEvent } from "vitest/browser";
import { Listbox, ListboxOption } from "./listbox";

test("shows the chosen option's text, and asks for one where nothing is chosen", async () => {
  const options = ["active", "veteran"].map((value) => (
    <ListboxOption key={value} value={value}>
      {`${value} duty`}
    </ListboxOption>
  ));
  const screen = await render(
    <>
      <Listbox aria-label="Chosen" value="veteran">
        {options}
      </Listbox>
      <Listbox aria-label="Open" value={null}>
        {options}
      </Listbox>
      <Listbox aria-label="Own" value="active" renderValue={(value) => value.toUpperCase()}>
        {options}
      </Listbox>
    </>,
  );
  await expect.element(screen.getByRole("combobox", { name: "Chosen" })).toHaveTextContent("veteran duty");
  await expect.element(screen.getByRole("combobox", { name: "Open" })).toHaveTextContent("Select an option");
  await expect.element(screen.getByRole("combobox", { name: "Own" })).toHaveTextContent("ACTIVE");
});

test("a Tab right after the choice goes on to the next field", async () => {
  const screen = await render(
    <>
      <Listbox aria-label="Duty">
        <ListboxOption value="active">Active</ListboxOption>
        <ListboxOption value="veteran">Veteran</ListboxOption>
      </Listbox>
      <input aria-label="Next" />
    </>,
  );
  const duty = screen.getByRole("combobox", { name: "Duty" });
  await duty.click();
  await expect.element(screen.getByRole("option", { name: "Veteran" })).toBeVisible();
  await userEvent.keyboard("{ArrowDown}{Enter}{Tab}");
  await expect.element(screen.getByRole("listbox")).not.toBeInTheDocument();
  await expect.element(screen.getByRole("textbox", { name: "Next" })).toHaveFocus();
});

test("has the focus again once a choice that switched it off is stored", async () => {
  let store = () => {};
  function Role() {
    const [isStoring, setStoring] = useState(false);
    store = () => setStoring(false);
    return (
      <Listbox aria-label="Role" disabled={isStoring} onValueChange={() => setStoring(true)}>
        <ListboxOption value="manager">Manager</ListboxOption>
        <ListboxOption value="admin">Admin</ListboxOption>
      </Listbox>
    );
  }
  const screen = await render(<Role />);
  const role = screen.getByRole("combobox", { name: "Role" });
  await role.click();
  await expect.element(screen.getByRole("option", { name: "Admin" })).toBeVisible();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(screen.getByRole("listbox")).not.toBeInTheDocument();
  await expect.poll(() => document.activeElement).toBe(document.body);
  store();
  await expect.element(role).toHaveFocus();
});
