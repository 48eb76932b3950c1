import { useState } from "react";
import { expect, it, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { Dialog } from "./card-dialog";

function Debts() {
  const [names, setNames] = useState<string[]>([]);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button type="button">Elsewhere</button>
      <div>
        {names.length === 0 ? (
          <button type="button" onClick={() => setOpen(true)}>
            Add Debt
          </button>
        ) : (
          names.map((name) => (
            <button key={name} type="button">
              {name}
            </button>
          ))
        )}
      </div>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <button
          type="button"
          onClick={() => {
            setNames(["Car loan"]);
            setOpen(false);
          }}
        >
          Save
        </button>
      </Dialog>
    </>
  );
}

it("gives the focus back to its button, or to what stands there now", async () => {
  await render(<Debts />);
  const add = page.getByRole("button", { name: "Add Debt" });
  await add.click();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(add).toHaveFocus();
  await add.click();
  await page.getByRole("button", { name: "Save" }).click();
  await expect.element(page.getByRole("button", { name: "Car loan" })).toHaveFocus();
});

it("keeps the focus when Tab is pressed again before the focus has turned at its end", async () => {
  await render(<Debts />);
  await page.getByRole("button", { name: "Add Debt" }).click();
  await expect.poll(() => document.activeElement?.closest("[role=dialog]")).toBeTruthy();
  // A busy machine draws no frame meanwhile.
  const frame = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
  for (let press = 0; press < 4; press += 1) {
    await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
    expect(document.activeElement?.closest("body > [aria-hidden=true]")).toBeNull();
  }
  frame.mockRestore();
});
