import { catalogInputKey } from "@velto/loan/scenarios/pricing-answers";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { SignedIn } from "@/testing/signed-in";
import { type PricingAnswers, SupplementalQuestion } from "./supplemental-question";

test.each([
  ["creditEventMonths", "number", [12, 36, 24]],
  ["currentServicerNmlsId", "enum", ["12", "36", "24"]],
] as const)("what is typed into %s stays when a colleague answers the same question", async (field, type, values) => {
  const [known, newer, own] = values;
  const sent: unknown[] = [];
  let isRefused = false;
  const mutation = async (_: unknown, { value }: { value: unknown }) => {
    sent.push(value);
    if (isRefused) throw new Error("Choose one of the answers to this question.");
  };
  const question = (value: string | number) => (
    <SignedIn backend={{ mutation }}>
      <SupplementalQuestion
        field={field}
        scenarioId="scenario"
        sourceFacts={{}}
        answers={{ [catalogInputKey(field)]: { type, value } as PricingAnswers[string] }}
      />
    </SignedIn>
  );
  const { rerender } = await render(question(known));
  const input = page.getByRole("textbox");
  await input.click();
  await userEvent.keyboard("{Control>}a{/Control}2");
  await rerender(question(newer));
  await userEvent.keyboard("4{Tab}");
  expect(sent).toEqual([{ type, value: own }]);

  await rerender(question(own));
  isRefused = true;
  await input.click();
  await userEvent.keyboard("{Control>}a{/Control}7{Tab}");
  await expect.element(page.getByText("Couldn’t save this answer. Try again.")).toBeVisible();
  await expect.element(input).toHaveValue("24");
});
