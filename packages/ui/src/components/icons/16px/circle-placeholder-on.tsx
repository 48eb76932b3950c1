/*
 * Draws the shared CIRCLE shape, so a change there alters this icon too.
 */
import { createIcon } from "../create-icon";
import { CIRCLE } from "../twin-shapes";

export const CirclePlaceholderOn16 = createIcon(
  "CirclePlaceholderOn16",
  { title: "Circle Placeholder On", sized: true },
  CIRCLE,
);
