import { expect, it } from "vitest";
import { cn } from "./cn";

it.each([
  [["px-2", false, "px-4"], "px-4"],
  [["hover:bg-accent", "bg-muted"], "hover:bg-accent bg-muted"],
  [["pointer-events-none", undefined], "pointer-events-none"],
  [[["text-sm", { "text-md": true, hidden: false }], null, "ease-kit ease-smooth"], "text-md ease-smooth"],
  [["text-sm text-app-blue", "text-muted-foreground"], "text-sm text-muted-foreground"],
  [["rounded-4xl corner-squircle", "rounded-lg"], "corner-squircle rounded-lg"],
])("joins %j", (inputs, expected) => {
  expect(cn(...inputs)).toBe(expected);
});
