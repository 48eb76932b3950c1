import { useState } from "react";
import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { PhoneNumberInput } from "./phone-number-input";

const reports: (string | undefined)[] = [];

function Phone({ stored }: { stored: string }) {
  const [value, setValue] = useState<string | undefined>(stored);
  const take = (next: string | undefined) => {
    reports.push(next);
    setValue(next);
  };
  return <PhoneNumberInput aria-label="Phone" value={value} onChange={take} />;
}

it.each([
  ["+12165550123", "(216) 555-0123"],
  ["216555", "216555"],
  ["+442079460958", "+442079460958"],
  [" ", ""],
])("shows the stored number %j as %j and reports nothing by itself", async (stored, shown) => {
  reports.length = 0;
  await render(<Phone stored={stored} />);
  await page.getByRole("textbox").click();
  await userEvent.tab();
  expect((page.getByRole("textbox").element() as HTMLInputElement).value).toBe(shown);
  expect(reports).toEqual([]);
});

it("reports a whole number in its storing form and an emptied field as none", async () => {
  await render(<Phone stored="" />);
  await page.getByRole("textbox").click();
  await userEvent.keyboard("12165550123");
  expect(reports.at(-1)).toBe("+12165550123");
  await page.getByRole("textbox").clear();
  expect(reports.at(-1)).toBeUndefined();
});
