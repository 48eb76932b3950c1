import { useState } from "react";
import { expect, it, test } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import { amountMask } from "./amount-mask";
import { MaskedInput } from "./masked-input";

const DOLLARS = amountMask({ prefix: "$", isGrouped: true, decimals: 2, isFixed: true });
const told: string[] = [];

async function open(stored: string, mask = DOLLARS) {
  told.length = 0;
  function Field() {
    const [value, setValue] = useState(stored);
    const change = (next: string) => {
      told.push(next);
      setValue(next);
    };
    return <MaskedInput aria-label="Amount" mask={mask} value={value} onValueChange={change} />;
  }
  await render(<Field />);
  const amount = page.getByLabelText("Amount");
  await amount.click();
  return amount;
}

test.each([
  ["typed", "{Control>}a{/Control}1234.5", "$1,234.5", "1234.5"],
  ["a third digit of cents, a letter and a second point", "{End}9x.", "$25,000.00", "25000"],
  ["a digit deleted inside", "{Home}{ArrowRight}{ArrowRight}{Delete}", "$2,000.00", "2000"],
  ["a comma deleted with its digit", "{End}{ArrowLeft>6}{Backspace}", "$2,000.00", "2000"],
  ["and taken back", "{Home}{ArrowRight}{ArrowRight}{Delete}{Control>}z{/Control}", "$25,000.00", "25000"],
  ["everything deleted", "{Control>}a{/Control}{Delete}", "", ""],
])("%s", async (_, keys, text, plain) => {
  const amount = await open("25000");
  await userEvent.keyboard(keys);
  await expect.element(amount).toHaveValue(text);
  expect(told.at(-1) ?? "25000").toBe(plain);
});

it("arranges what an input method has made once it is finished", async () => {
  const amount = await open("1555");
  await userEvent.keyboard("{End}{Backspace>3}");
  for (const text of ["2", "27"])
    await cdp().send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  await cdp().send("Input.insertText", { text: "27" });
  await expect.element(amount).toHaveValue("$155,527");
  await userEvent.tab();
  await expect.element(amount).toHaveValue("$155,527.00");
});
