import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import type { FullPerson, SavePerson } from "./borrower-page-client";
import { ContactSection } from "./contact-section";

test.each([undefined, "+16145550101"])("a home phone typed with its bracket replaces %s", async (homePhone) => {
  const saved: unknown[] = [];
  const save: SavePerson = ({ update }) => Promise.resolve(saved.push(update) > 0);
  await render(<ContactSection person={{ homePhone } as FullPerson} save={save} />);
  if (!homePhone) await page.getByRole("button", { name: "Home Phone" }).click();
  await page.getByRole("textbox", { name: "Home Phone" }).click();
  await userEvent.keyboard("{Control>}a{/Control}(216) 555-0123{Tab}");
  expect(saved).toEqual([{ homePhone: "+12165550123" }]);
});
