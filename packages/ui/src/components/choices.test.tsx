import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { CheckboxField } from "./checkbox-field";
import { ChoiceBox } from "./choice-box";
import { Field, Label } from "./fieldset";

it("gives each option its own name, not that of the field around them", async () => {
  const { getByRole } = await render(
    <>
      <Field>
        <Label>Gate</Label>
        <ChoiceBox.Root>
          <ChoiceBox.Item value="one">One Document</ChoiceBox.Item>
          <ChoiceBox.Item value="all">All Documents</ChoiceBox.Item>
        </ChoiceBox.Root>
      </Field>
      <Field>
        <Label>Waivers</Label>
        <CheckboxField label="Escrow" />
        <CheckboxField label="Appraisal" />
      </Field>
    </>,
  );
  await expect.element(getByRole("radio", { name: "All Documents", exact: true })).toBeInTheDocument();
  await expect.element(getByRole("checkbox", { name: "Appraisal", exact: true })).toBeInTheDocument();
});
