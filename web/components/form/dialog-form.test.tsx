import { Dialog, DialogBody, DialogFooter, DialogPopup, DialogTitle } from "@velto/ui/components/dialog";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogForm } from "./dialog-form";

test("fields take nothing while the answer is awaited, and go on after a refusal", async () => {
  let answer!: () => void;
  await render(
    <Dialog open>
      <DialogPopup>
        <DialogTitle>New Fee</DialogTitle>
        <DialogForm onSubmit={() => new Promise((done) => (answer = done))}>
          <DialogBody>
            <input aria-label="Amount" />
            <input aria-label="Name" />
            <input type="checkbox" aria-label="Taxed" />
          </DialogBody>
          <DialogFooter>
            <button type="submit">Add</button>
          </DialogFooter>
        </DialogForm>
      </DialogPopup>
    </Dialog>,
  );
  const amount = page.getByLabelText("Amount");
  const taxed = page.getByLabelText("Taxed");
  await amount.fill("500");
  await userEvent.keyboard("{Enter}0");
  await userEvent.click(taxed);
  await expect.element(amount).toHaveValue("500");
  await expect.element(taxed).not.toBeChecked();
  await userEvent.click(page.getByLabelText("Name"));
  answer();
  await userEvent.keyboard("Points");
  await userEvent.click(taxed);
  await expect.element(page.getByLabelText("Name")).toHaveValue("Points");
  await expect.element(taxed).toBeChecked();
});
