import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { SequenceBuilder, type StepOutline } from "./sequence-builder";

const wait = { amount: 0, unit: "minutes" } as const;
const steps: StepOutline[] = [
  { id: "a", type: "sms", wait },
  { id: "b", type: "dial", wait },
  { id: "c", type: "email", wait },
];

test("a step is moved by keys, and its places are told by name", async () => {
  const changeSequence = vi.fn(async () => true);
  await render(<SequenceBuilder {...{ steps, changeSequence }} selectedId={undefined} onSelect={() => {}} />);
  (page.getByRole("button", { name: "Send a Text" }).element() as HTMLElement).focus();
  const said = page.getByRole("status");
  await expect.element(said).toBeInTheDocument();
  await userEvent.keyboard(" ");
  await expect.element(said).toHaveTextContent("Moving Send a Text, step 1.");
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(said).toHaveTextContent("To step 2.");
  await userEvent.keyboard(" ");
  await expect.element(said).toHaveTextContent("Send a Text is now step 2.");
  expect(changeSequence).toHaveBeenCalledWith({
    type: "moveStep",
    stepId: "a",
    targetStepId: "b",
    placement: "after",
  });
});
