import { useState } from "react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import type { FullPerson, SavePerson } from "./borrower-page-client";
import { ContactSection } from "./contact-section";

test.each([
  ["typed with its bracket", undefined, "(216) 555-0123", []],
  ["typed over another one", "+16145550101", "(216) 555-0123", []],
  ["typed once the old one is deleted", "+16145550101", "{Backspace}(216) 555-0123", [""]],
])("a home phone is stored: %s", async (_case, known, keys, before) => {
  const saved = new Set<string | undefined>();
  function Contact() {
    const [person, setPerson] = useState({ homePhone: known } as FullPerson);
    const save: SavePerson = async ({ update }) => {
      saved.add(update.homePhone);
      setPerson({ ...person, ...(update as object) });
      return true;
    };
    return <ContactSection person={person} save={save} />;
  }
  await render(<Contact />);
  if (!known) await page.getByRole("button", { name: "Home Phone" }).click();
  await page.getByRole("textbox", { name: "Home Phone" }).click();
  await userEvent.keyboard(`{Control>}a{/Control}${keys}{Tab}`);
  expect([...saved]).toEqual([...before, "+12165550123"]);
});
