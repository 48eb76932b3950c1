/*
 * Cutting the left half of a radius 8 disc from a radius 10 disc leaves a rim there.
 */
import { createIcon, solid } from "../create-icon";

export const CircleHalfFill16 = createIcon(
  "CircleHalfFill16",
  { sized: true },
  solid("M15.68 2.7A10 10 0 1 0 21.3 15.68A10 10 0 0 0 15.68 2.7ZM12 4A8 8 0 0 0 12 20Z"),
);
