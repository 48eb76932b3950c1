import { useState } from "react";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DollarInput } from "./dollar-input";

test("keeps an amount while it is typed, though its saves are refused, and then shows the stored one", async () => {
  const sent: number[] = [];
  function Form() {
    const [cached, setCached] = useState(1200);
    const save = (amount: number) => {
      sent.push(amount);
      setCached(amount);
      // The amount shows at once and is undone when the refusal arrives.
      if (amount < 1000) setTimeout(() => setCached((current) => (current === amount ? 1200 : current)));
    };
    return <DollarInput label="Bonus" value={cached} ignoresEmpty onValueChange={save} />;
  }
  const { getByRole } = await render(<Form />);
  const bonus = getByRole("textbox", { name: "Bonus" });

  await userEvent.click(bonus);
  for (const digit of "2500") {
    await userEvent.keyboard(digit);
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(sent).toEqual([2, 25, 250, 2500]);
  await userEvent.tab();
  await expect.element(bonus).toHaveValue("2,500.00");

  await userEvent.fill(bonus, "7");
  await expect.element(bonus).toHaveValue("7");
  await userEvent.tab();
  await expect.element(bonus).toHaveValue("1,200.00");

  await userEvent.clear(bonus);
  await userEvent.tab();
  await expect.element(bonus).toHaveValue("1,200.00");
});
