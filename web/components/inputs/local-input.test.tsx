import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { LocalInput } from "./local-input";

test("what others store shows in an input left alone, and never in place of what was typed", async () => {
  const screen = await render(<LocalInput aria-label="City" initialValue="Columbus" />);
  const city = page.getByLabelText("City");
  const store = (value: string) => screen.rerender(<LocalInput aria-label="City" initialValue={value} />);
  await store("Dayton");
  await expect.element(city).toHaveValue("Dayton");

  await city.click();
  await store("Toledo");
  await expect.element(city).toHaveValue("Dayton");
  await userEvent.keyboard("{Control>}a{/Control}Ak");
  await userEvent.tab();
  // Letters that are stored one after another, and the old value after a refusal.
  for (const own of ["A", "Ak", "Dayton"]) {
    await store(own);
    await expect.element(city).toHaveValue("Ak");
  }
  await store("Akron");
  await expect.element(city).toHaveValue("Akron");
});
