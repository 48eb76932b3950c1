import { expect, test, vi } from "vitest";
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
  // Letters stored one after another, and the old value after a refusal.
  for (const own of ["A", "Ak", "Dayton"]) {
    await store(own);
    await expect.element(city).toHaveValue("Ak");
  }
  await store("Akron");
  await expect.element(city).toHaveValue("Akron");
});

test("a colleague's earlier text shows again once the typed one was stored, also when it came before the input was left", async () => {
  const store = vi.fn(() => Promise.resolve(true));
  const input = (value: string) => <LocalInput aria-label="City" initialValue={value} onValueChange={store} />;
  const screen = await render(input("Columbus"));
  const city = page.getByLabelText("City");
  for (const isLeftFirst of [true, false]) {
    await city.fill("Dayton");
    await screen.rerender(input("Dayton"));
    if (isLeftFirst) await userEvent.tab();
    await screen.rerender(input("Columbus"));
    if (!isLeftFirst) await userEvent.tab();
    await expect.element(city).toHaveValue("Columbus");
  }
});
