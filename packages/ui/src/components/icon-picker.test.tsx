import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { getIconPickerColors } from "../lib/pictures/icon-picker-colors";
import { IconPicker, IconPickerPopup, IconPickerTrigger } from "./icon-picker";
import { IconPickerIcon, type IconPickerValue } from "./icon-picker/value";

const HOME = {
  type: "icon",
  icon: "IconHome",
  label: "Home",
  sourceColor: "#eb5757",
  color: getIconPickerColors("#eb5757").color,
  backgroundColor: getIconPickerColors("#eb5757").backgroundColor,
} satisfies IconPickerValue;

const onValueChange = vi.fn<(value: IconPickerValue | null) => void>();
afterEach(() => onValueChange.mockClear());

const open = (value: IconPickerValue | null) =>
  render(
    <IconPicker defaultValue={value} onValueChange={onValueChange} defaultOpen>
      <IconPickerTrigger />
      <IconPickerPopup />
    </IconPicker>,
  );
const dialog = () => page.getByRole("dialog");

it("recolours the chosen icon at once and stays open, then closes on a choice", async () => {
  await open(HOME);
  await page.getByRole("button", { name: "Blue icon color" }).click();
  const { color, backgroundColor } = getIconPickerColors("#4ea7fc");
  expect(onValueChange).toHaveBeenLastCalledWith({ ...HOME, sourceColor: "#4ea7fc", color, backgroundColor });
  await expect.element(dialog()).toBeVisible();

  await page.getByRole("combobox", { name: "Search icons" }).fill("rock");
  await userEvent.keyboard("{Enter}");
  const rocket = { icon: "IconRocket", label: "Rocket", sourceColor: "#4ea7fc", color, backgroundColor };
  expect(onValueChange).toHaveBeenLastCalledWith({ type: "icon", ...rocket });
  await expect.element(dialog()).not.toBeInTheDocument();
});

it("takes a typed colour only when it is whole", async () => {
  await open(HOME);
  await page.getByRole("button", { name: "Custom color" }).click();
  const field = page.getByRole("textbox", { name: "Hex color" });
  await field.fill("#AB12F");
  await expect.element(field).toBeInvalid();
  expect(onValueChange).not.toHaveBeenCalled();
  await field.fill("#AB12F0");
  expect(onValueChange.mock.lastCall?.[0]).toMatchObject({ icon: "IconHome", sourceColor: "#ab12f0" });
});

it("finds an emoji by a word that isn't its name", async () => {
  await open(HOME);
  await page.getByRole("tab", { name: "Emojis" }).click();
  await expect.element(page.getByRole("combobox", { name: "Search emojis" })).toHaveFocus();
  await userEvent.keyboard("country");
  await expect.element(page.getByRole("gridcell", { selected: false }).first()).toHaveAttribute("data-highlighted");
  await userEvent.keyboard("{Enter}");
  expect(onValueChange.mock.lastCall?.[0]).toMatchObject({ type: "emoji", emoji: "🏠", label: "House" });
});

it("draws a saved value it doesn't know, but no style that came with it", async () => {
  const backgroundColor = { light: "url(https://elsewhere.invalid)", dark: "#000" };
  const value = { ...HOME, icon: "constructor", backgroundColor };
  await render(<IconPickerIcon value={value} data-testid="icon" />);
  const icon = page.getByTestId("icon").element() as HTMLElement;
  expect(icon.querySelectorAll("circle")).toHaveLength(8);
  expect(icon.style.getPropertyValue("--icon-background-light")).toBe("#8b8b8b");
  expect(icon.style.getPropertyValue("--icon-background-dark")).toBe("#8b8b8b");
});
