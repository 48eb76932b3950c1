import { createIcon, solid } from "../create-icon";

export const StepBack16 = createIcon(
  "StepBack16",
  {},
  solid(
    "M9.21 5.21L6.41 8H14.5A6 6 0 0 1 14.5 20H8A1 1 0 0 1 8 18H14.5A4 4 0 0 0 14.5 10H6.41L9.21 12.79A1 1 0 1 1 7.79 14.21L3.29 9.71A1 1 0 0 1 3.29 8.29L7.79 3.79A1 1 0 0 1 9.21 5.21Z",
  ),
);
