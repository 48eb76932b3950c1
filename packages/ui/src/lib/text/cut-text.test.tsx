import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import "./cut-text";

it("tells the whole text under the pointer where an ellipsis ends it, and nothing else", async () => {
  const name = "Bartholomew Featherstonehaugh";
  await render(
    <>
      <p data-testid="cut" style={{ width: 60, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" }}>
        <b>{name}</b> and others
      </p>
      <p data-testid="whole">{name}</p>
      <input aria-label="Name" defaultValue={name} style={{ width: 60, textOverflow: "ellipsis" }} />
      <input aria-label="Secret" type="password" defaultValue={name} style={{ width: 60, textOverflow: "ellipsis" }} />
    </>,
  );
  const titles = () => [...document.querySelectorAll("[title]")].map((element) => element.getAttribute("title"));
  await page.getByText(name).first().hover();
  expect(titles()).toEqual([`${name} and others`]);
  await page.getByTestId("whole").hover();
  expect(titles()).toEqual([]);
  await page.getByLabelText("Name").hover();
  expect(titles()).toEqual([name]);
  await page.getByLabelText("Secret").hover();
  expect(titles()).toEqual([]);
});
