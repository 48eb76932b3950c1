import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from "./collapsible";

it("brings into view what opens below the edge of a list", async () => {
  await render(
    <div data-testid="list" style={{ height: 300, overflowY: "auto" }}>
      <div style={{ height: 270 }} />
      <Collapsible>
        <CollapsibleTrigger>Members</CollapsibleTrigger>
        <CollapsibleContent>
          <p style={{ height: 60 }}>Nora Castellan</p>
          <p style={{ height: 600 }}>Everybody else</p>
        </CollapsibleContent>
      </Collapsible>
    </div>,
  );
  const list = page.getByTestId("list").element();
  await page.getByText("Members").click();
  const isInView = (text: string) =>
    page.getByText(text).element().getBoundingClientRect().bottom <= list.getBoundingClientRect().bottom;
  await expect.poll(() => isInView("Nora Castellan")).toBe(true);
  // Opening a section doesn't scroll the member away from what they are reading.
  expect(list.scrollTop).toBeLessThan(200);
});
