import { useState } from "react";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TypedText } from "./typed-text";

test("keeps what is typed or was refused, and else follows what is stored", async () => {
  const stored: string[] = [];
  function Form() {
    const [value, setValue] = useState("Ada");
    const save = (text: string) => {
      const isStored = !text.includes("!");
      if (isStored) setValue(text);
      stored.push(text);
      return Promise.resolve(isStored);
    };
    return (
      <>
        <TypedText label="Name" value={value} onSave={save} />
        <button onMouseEnter={() => setValue("Grace")}>Colleague</button>
      </>
    );
  }
  const { getByRole } = await render(<Form />);
  const name = getByRole("textbox", { name: "Name" });
  const colleague = getByRole("button");

  await userEvent.click(name);
  await userEvent.keyboard("{End}m");
  expect(stored).toEqual(["Adam"]);
  await userEvent.hover(colleague);
  await expect.element(name).toHaveValue("Adam");
  await userEvent.tab();
  await expect.element(name).toHaveValue("Grace");

  await userEvent.click(name);
  await userEvent.keyboard("{End}!");
  await userEvent.tab();
  await expect.element(name).toHaveValue("Grace!");
  await userEvent.click(name);
  await userEvent.keyboard("{End}{Backspace}");
  await userEvent.tab();
  await expect.element(name).toHaveValue("Grace");
});
