import { useState } from "react";
import { beforeEach, expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { PhoneNumberInput } from "./phone-number-input";

const reports: (string | undefined)[] = [];
const stored: (string | undefined)[] = [];

beforeEach(() => {
  reports.length = 0;
  stored.length = 0;
});

function Phone({ initial }: { initial: string }) {
  const [value, setValue] = useState<string | undefined>(initial);
  const take = (next: string | undefined) => {
    reports.push(next);
    setValue(next);
  };
  return (
    <PhoneNumberInput
      aria-label="Phone"
      value={value}
      onChange={take}
      onValueCommitted={(next) => void stored.push(next)}
    />
  );
}

async function setUp(initial: string) {
  const screen = await render(<Phone initial={initial} />);
  return { screen, input: page.getByRole("textbox").element() as HTMLInputElement };
}

it.each([
  ["+12165550123", "(216) 555-0123"],
  ["216555", "216555"],
  ["+442079460958", "+442079460958"],
  [" ", ""],
])("shows the stored number %j as %j and reports nothing by itself", async (initial, shown) => {
  const { input } = await setUp(initial);
  await page.getByRole("textbox").click();
  await userEvent.tab();
  expect(input.value).toBe(shown);
  expect([reports, stored]).toEqual([[], []]);
});

it.each([
  ["a selected area code", [1, 4], "614", "+16145550123"],
  ["the digit before the caret", [3, 3], "{Backspace}9", "+12965550123"],
  ["the digit before a blank", [6, 6], "{Backspace}7", "+12175550123"],
  ["the digit behind a hyphen", [9, 9], "{Delete}8", "+12165558123"],
] as const)("corrects %s, and stores the number once", async (_, [start, end], keys, number) => {
  const { input } = await setUp("+12165550123");
  input.focus();
  input.setSelectionRange(start, end);
  await userEvent.keyboard(keys);
  expect(stored).toEqual([]);
  input.blur();
  await expect.poll(() => stored).toEqual([number]);
  expect(reports.at(-1)).toBe(number);
});

it("stores no part of a number, but a whole one also when the screen closes under it", async () => {
  const { screen, input } = await setUp("");
  await userEvent.type(input, "1216555");
  input.blur();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Enter a ten-digit phone number");
  expect(stored).toEqual([]);

  await userEvent.type(input, "0123");
  await screen.unmount();
  expect(stored).toEqual(["+12165550123"]);
});

it("gives way to a colleague's number, but not to the old one that comes back when saving failed", async () => {
  const inputWith = (value: string) => (
    <PhoneNumberInput value={value} onValueCommitted={(next) => void stored.push(next)} />
  );
  const screen = await render(inputWith("+12165550123"));
  const input = page.getByRole("textbox");
  await input.fill("6145550199");
  await userEvent.tab();
  expect(stored).toEqual(["+16145550199"]);
  for (const [value, shown] of [
    ["+16145550199", "(614) 555-0199"],
    ["+12165550123", "(614) 555-0199"],
    ["+14195550100", "(419) 555-0100"],
  ] as const) {
    await screen.rerender(inputWith(value));
    await expect.element(input).toHaveValue(shown);
  }
});
