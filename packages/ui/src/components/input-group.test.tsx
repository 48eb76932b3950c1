import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { userEvent } from "vitest/browser";
import { InputGroup, InputGroupAddon, InputGroupInput, InputGroupText } from "./input-group";

it("puts the caret into the field when the space beside it is pressed, and leaves its buttons alone", async () => {
  const { getByRole, getByText } = await render(
    <InputGroup>
      <InputGroupAddon>
        <InputGroupText>USD</InputGroupText>
        <button type="button">Clear</button>
      </InputGroupAddon>
      <InputGroupInput aria-label="Balance" defaultValue="3871" />
    </InputGroup>,
  );
  const input = getByRole("textbox").element() as HTMLInputElement;
  await getByText("Clear").click();
  expect(document.activeElement).not.toBe(input);

  await getByText("USD").click();
  expect(document.activeElement).toBe(input);

  input.setSelectionRange(1, 2);
  await userEvent.click(getByText("USD"));
  expect([input.selectionStart, input.selectionEnd]).toEqual([1, 2]);
});
