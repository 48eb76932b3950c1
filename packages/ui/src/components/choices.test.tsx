import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { userEvent } from "vitest/browser";
import { BadgeButton } from "./badge";
import { Button } from "./button";
import { Checkbox } from "./checkbox";
import { CheckboxField } from "./checkbox-field";
import { ChoiceBox } from "./choice-box";
import { Field, Label } from "./fieldset";
import { Input } from "./input";
import { Select, SelectTrigger } from "./select";
import { Slider } from "./slider";
import { Switch } from "./switch";
import { Tabs, TabsList, TabsTab } from "./tabs";
import { ToggleGroup, ToggleGroupItem } from "./toggle-group";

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

it.each(
  Object.entries({
    BadgeButton: <BadgeButton>DTI 48%</BadgeButton>,
    Button: <Button>Save</Button>,
    Checkbox: <Checkbox />,
    ChoiceBox: (
      <ChoiceBox.Root>
        <ChoiceBox.Item value="one">One Document</ChoiceBox.Item>
      </ChoiceBox.Root>
    ),
    Input: <Input />,
    SelectTrigger: (
      <Select>
        <SelectTrigger />
      </Select>
    ),
    Slider: <Slider defaultValue={50} />,
    Switch: <Switch />,
    TabsTab: (
      <Tabs defaultValue="all">
        <TabsList>
          <TabsTab value="all">All</TabsTab>
        </TabsList>
      </Tabs>
    ),
    ToggleGroupItem: (
      <ToggleGroup>
        <ToggleGroupItem value="yes">Yes</ToggleGroupItem>
      </ToggleGroup>
    ),
  }),
)("marks the focus of %s", async (_, control) => {
  const { container } = await render(control);
  const marks = () =>
    Array.from(container.querySelectorAll("*"), (part) => {
      const { outlineStyle, boxShadow } = getComputedStyle(part);
      return `${outlineStyle} ${boxShadow}`;
    });
  const idle = marks();
  // The first press may lead to where an earlier test has left the page.
  const marksAfterTab = async () => {
    await userEvent.tab();
    return marks();
  };
  await expect.poll(marksAfterTab).not.toEqual(idle);
});
